/** What the page asks the tutor in the pupil's name. */
import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import { REFLECTED, REFLECTION_TASK } from '../../common/assignment/reflection'
import { bookTitle } from './bookTitle'

function whose(subject: string, title: string): string {
  const name = subject.trim() === UNKNOWN_SUBJECT ? '' : subject.trim()
  // Homework without a title is called by its subject.
  if (!title.trim() || title.trim() === name) return name ? `${name}作业` : '这份作业'
  return (name && `${name}的`) + bookTitle(title)
}

export const explainSelectionPrompt = (subject: string, title: string, selected: string): string =>
  `帮我讲讲${whose(subject, title)}里的「${selected.trim()}」，我有点没懂。`

/** Asked after the pupil has put into words why an item went wrong. */
export function wrongReflectionPrompt(item: {
  subject: string
  title: string
  /** Such as 第3题. */
  label: string
  question: string
  summary: string
}): string {
  const which = [item.label.trim(), item.question.trim()].filter(Boolean).join(' · ')
  const summary = item.summary.trim()
  const said = summary ? `「${summary}」` : '（我还没想清楚为什么错）'
  return [
    `${whose(item.subject, item.title)}里这道题${which && `（${which}）`}${REFLECTED}${said}`,
    '',
    REFLECTION_TASK,
    '1. 先评我上面这段总结：哪些说到了点子上、哪些没说到或说得不准，直接指出来；',
    '2. 再深剖我做错的根本原因（概念没弄清 / 审题漏了条件 / 步骤跳步 / 表达不规范 …），说明你是依据什么这么判断的；',
    '3. 最后给我一条以后遇到同类题能照着走的思路：先做什么、做完检查什么、这个坑怎么绕开。',
  ].join('\n')
}
