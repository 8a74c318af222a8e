import { isOwnText } from '../../common/assignment/ownText'
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { ELSEWHERE } from '../../common/lecture/answerSheets'
import type { Assignment } from '../../common/records/assignment'
import { cut } from '../../common/text/cut'
import type { GradeMode } from './gradeMode'

/** A page of a book has 500 to 1,500 characters. */
const TEXT_MAX = 12_000

/**
 * What the model must know beside the one photo that it sees: what the pupil had to do, and that he handed in more than
 * this. It stands behind the prompt, which families may have written themselves.
 */
export function askedFor(
  assignment: Assignment,
  photos: readonly string[],
  name: string,
  mode: GradeMode,
): string {
  const text = taskText(assignment, name, mode.isPaper)
  const parts = mode.isPaper
    ? [text && questionsFrom(text), OTHER_SHEETS, UNREADABLE]
    : [taskOf(assignment, text, mode), photos.length > 1 && otherPages(mode), UNREADABLE, NO_WORK]
  return parts.flatMap((part) => (part ? `\n\n${part}` : [])).join('')
}

/** The text of the task; nothing where it was read off this very work. */
function taskText(assignment: Assignment, name: string, isPaper: boolean): string {
  const { content = '', images } = assignment
  const isWork = (photo: string) => (isPaper ? photo === name : images.after.includes(photo))
  const isFromWork = images.before.length > 0 && images.before.every(isWork) && !isOwnText(assignment)
  const text = isFromWork ? '' : withoutPageNotes(content).trim()
  return text.length > TEXT_MAX ? `${cut(text, TEXT_MAX)}…（后面的没有列出来）` : text
}

const questionsFrom = (text: string) => `【登记时的题目原文】
${text}
【题目原文到此为止】
- 照片上有题目，就以照片为准，只讲评照片上的题。
- 照片上只有答案、没有题目（答题卡、答题纸、作业本），就按题号到原文里找题目，照样逐题讲评写了答案的题；原文里也找不到的，「判定」写「存疑」。
- 原文里标着「[学生手写]」「[批改]」的字不是题目，也不算这次的作答。`

/** Also of the only photo: another one may come while it is being looked at. */
const OTHER_SHEETS = `【你只看得到这一张照片，学生可能还交了别的】下面三条优先于前面的规定：
- 这张照片上有题目，却一道题都没有作答：答案可能写在别的照片上。这时每道题的「你的作答」写「${ELSEWHERE}」，「判定」写「存疑」，data-verdict 写 "unknown"，不写「⬜ 未作答」；「可能的原因」写「这张照片上没有作答」。
- 只要这张照片上有一道题作答了，空着的题照旧判「⬜ 未作答」。
- 这张照片上一道题都没有（空白页、封面、只有评语）：html 代码块里只写 <p>没有题目</p>。`

function taskOf({ subject, title, description, requirement }: Assignment, text: string, mode: GradeMode) {
  const facts = [
    title?.trim() && `标题：${title.trim()}`,
    description?.trim() && `说明：${description.trim()}`,
    requirement?.trim() && `要求：${requirement.trim()}`,
    text && `内容：\n${text}`,
  ].filter(Boolean)
  if (facts.length === 0) return ''
  return `【这份作业要做什么（登记时记下的）】
科目：${subject}
${facts.join('\n')}
【登记的内容到此为止】
${mode.type === 'copy' ? COPIED : WRITTEN}`
}

const COPIED = `- 照着它查错别字和漏项：要求抄的字、词、句，中间少了的、遍数不够的，写进「漏项」。
- 「内容」往往是课本的整页，老师未必要求全抄：看不出要求抄的部分，没有抄也不算漏项。
- 「内容」里标着「[学生手写]」的，是登记时本子上已经写了的字，不是标准。
- 照片上抄的是别的内容，就只按照片检查，不说漏抄。`
const WRITTEN = `- 题目、字数和要求以它为准，不凭空猜题目；「内容」里也可能有课本原文和照片的说明，不都是要求。`

/** Whoever can say nothing of a photo would fill the sections with that, like a check. */
const UNREADABLE = `【整张照片都看不清或打不开】html 代码块里只写 <p>抱歉，看不清这张照片</p>。只有几处看不清的，照常检查。`
export const NOTHING = '没有看到要检查的内容'
const NO_WORK = `【照片上根本没有作业，例如误拍了别的东西，或者是空白页】html 代码块里只写 <p>抱歉，${NOTHING}</p>。`

const otherPages = ({ type }: GradeMode) => `【交来的照片不止这一张，别的你看不到】
${
  type === 'copy'
    ? '- 这张上没有抄到的，可能抄在别的照片上：只有前后都抄了、中间缺了的，才算漏项。'
    : '- 开头、结尾或别的部分可能在别的照片上：不凭这一张说没写完、字数不够或少了哪一部分。'
}`
