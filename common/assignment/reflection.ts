/** How a pupil's own words about a mistake stand in the question to the tutor, which adds what it is to do with them. */
export const REFLECTED = '，我先自己总结了一下：\n'
export const REFLECTION_TASK = '请你接着往下做三件事，分开写：'

/** Such a question as the pupil asked it; any other one as it is. */
export function ownWords(question: string): string {
  const [about = '', rest] = question.split(REFLECTED, 2)
  const end = rest?.lastIndexOf(`\n\n${REFLECTION_TASK}`) ?? -1
  if (!rest || end < 0) return question
  const [label = ''] = /里这道题（(.+)）$/s.exec(about)?.[1]?.split(' · ') ?? []
  // Without a number the question itself stands there.
  const which = label && label.length <= 20 ? label : '这道题'
  return `我总结了${which}的错因：${rest.slice(0, end)}`
}
