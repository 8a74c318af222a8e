import { dayStr } from '../../common/time/days'
import { dateTimeToMinute, weekdayLabel } from '../../common/time/labels'

/**
 * Goes along with whatever the pupil asks a tutor: a model makes up what it isn't told that it can't know or do. It stands
 * behind the texts that stay the same from one question to the next, for it changes each minute.
 */
export const unseenNote = (now = Date.now()): string =>
  `现在是 ${dateTimeToMinute(now)}（${weekdayLabel(dayStr(now))}）。
课本和练习册里的题目课文、他写在纸上的、老师说的，你只知道这次对话里写出来或拍出来的：要用到别的，就先请他拍来或者说给你听，绝不猜；知识和有名的作品照常讲。
登记作业（他自己在首页点「登记作业」）、记事、到点叫他、发消息、上网查，你都做不到：他要你做，就直说。`
