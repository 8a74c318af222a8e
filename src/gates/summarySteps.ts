/** The spoken summary before an assignment is done: whatever the pupil tells about his work counts. */
import { QUIZ_ANSWER_WAIT_MS, type Turns } from './GateTalk'
import { quizBlockLabel } from './replies'

export type SummaryKind = 'paper' | 'essay'

export const SUMMARY_OPENINGS: Readonly<Record<SummaryKind, string>> = {
  paper:
    '我们从以下几个方面进行小结：1、这次作业难不难？2、具体哪几道题没把握？3、考的哪些知识点？能想到哪些都说出来。',
  essay: '我们从以下几个方面进行小结：1、这次作文主题是什么？2、我的提纲是什么？3、自评一下？',
}

export const summarySteps = (kind: SummaryKind) => async (turns: Turns) => {
  turns.show({ phase: 'ask' })
  await turns.say(SUMMARY_OPENINGS[kind])
  while (!(await wrappedUp(turns)));
}

async function wrappedUp(turns: Turns): Promise<boolean> {
  const answer = await turns.listen(QUIZ_ANSWER_WAIT_MS)
  if (!answer) {
    await turns.say('没听到你开口——想好了再说，想到什么说什么。')
    return false
  }
  const outcome = await turns.judge(answer, { phase: 'wrap', block: quizBlockLabel('wrap') })
  if (!outcome.ok) {
    await turns.say(
      `（这次没跑成：${outcome.problem}。把刚才的小结再说一遍即可重试。）`,
      '这次没成，把刚才的小结再说一遍。',
    )
    return false
  }
  await turns.say(outcome.text.trim() || '小结听完了，可以标记完成了。')
  return true
}
