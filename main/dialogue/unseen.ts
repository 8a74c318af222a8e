import { dayStr } from '../../common/time/days'
import { dateTimeToMinute, weekdayLabel } from '../../common/time/labels'

/**
 * Goes along with whatever the pupil asks a tutor: a model makes up what it isn't told that it can't know or do. It stands
 * behind the texts that stay the same from one question to the next, for it changes each minute.
 */
export const unseenNote = (now = Date.now()): string =>
  `现在是 ${dateTimeToMinute(now)}（${weekdayLabel(dayStr(now))}）。
课本、练习册和学生本子上写着什么，老师说了什么，你只知道上下文里有的：要用到别的，就先请他拍来或者说给你听，绝不猜。知识、方法和有名的诗文照常讲。
登记作业（他自己在首页点「登记作业」）、点完成、记事、到点叫他、发消息、上网查，这些你都做不到：他要你做，就直说，再告诉他可以怎么办。`
