/** The spoken summary before an assignment is done: whatever the pupil tells about his work counts. */
import { QUIZ_ANSWER_WAIT_MS, type Turns } from './GateTalk'
import { KEPT } from './quizSteps'
import { quizBlockLabel } from './replies'

export type SummaryKind = 'paper' | 'essay'

export const SUM_AGAIN = '再试一次'

export const SUMMARY_OPENINGS: Readonly<Record<SummaryKind, string>> = {
  paper:
    '我们从以下几个方面进行小结：1、这次作业难不难？2、具体哪几道题没把握？3、考的哪些知识点？能想到哪些都说出来。',
  essay: '我们从以下几个方面进行小结：1、这次作文主题是什么？2、我的提纲是什么？3、自评一下？',
}

/** The steps of one dialog. What was told stays for the next try when the teacher could not be reached. */
export function summarySteps(kind: SummaryKind): (turns: Turns) => Promise<void> {
  let told = ''
  return async (turns) => {
    turns.show({ phase: 'ask' })
    if (!told) await turns.say(SUMMARY_OPENINGS[kind])
    while (!told) {
      told = await turns.listen(QUIZ_ANSWER_WAIT_MS)
      if (!told) await turns.urge('没听到你开口——想好了再说，想到什么说什么。')
    }
    const outcome = await turns.judge(told, { phase: 'wrap', block: quizBlockLabel('wrap') })
    if (!outcome.ok)
      return turns.show({ error: `这次没跑成：${outcome.problem}。${KEPT}点「${SUM_AGAIN}」就行。` })
    told = ''
    turns.show({ earned: true })
    await turns.say(outcome.text.trim() || '小结听完了，可以标记完成了。')
  }
}
