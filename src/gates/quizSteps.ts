/** The quiz before an assignment is done: a recitation, or a summary and for copied texts some questions. */
import { QUIZ_MIN_SUMMARY_CHARS, QUIZ_PASS_MARK, QUIZ_QUESTIONS } from '../../common/assignment/quizRules'
import { isCare } from '../../common/replies/care'
import { withoutRepeats } from '../../common/replies/repeats'
import { QUIZ_ANSWER_WAIT_MS, QUIZ_QUESTION_WAIT_MS, type Turns } from './GateTalk'
import { bookTitle } from '../assignment/bookTitle'
import { countSpokenChars } from '../assignment/readAloud'
import { MOST_REPEATS } from '../voice/SpokenAnswers'
import { parseQuestionList, parseReciteEvaluation, quizBlockLabel } from './replies'

export type QuizKind = 'recite' | 'copy' | 'reading' | 'preview'

export const TEST_AGAIN = '重新测试'
export const RECITE_AGAIN = '再背一次'

export const KEPT = '你刚才说的都记着，不用重说，'

/** What the pupil has told already: nobody tells it twice because the teacher could not be reached. */
interface Told {
  text: string
  heard: boolean
}

/** The steps of one dialog, however often they begin anew. */
export function quizSteps(kind: QuizKind, title: string): (turns: Turns) => Promise<void> {
  const told: Told = { text: '', heard: false }
  return (turns) => (kind === 'recite' ? recitation(turns, title) : summary(turns, kind, told))
}

/** Neither passes nor fails: the pupil decides when he has read what was said about it. */
async function recitation(turns: Turns, title: string): Promise<void> {
  turns.show({ phase: 'ask' })
  await turns.say(`请把${bookTitle(title)}要背的内容背一遍吧——说出来就行，我会听听背得怎么样，给你两句评价。`)
  const answer = await turns.listen(QUIZ_ANSWER_WAIT_MS)
  if (!answer) {
    const text = `这次没听到你开口，评价先记成没有背成；可以点「${RECITE_AGAIN}」重来。`
    await turns.say(text)
    return turns.show({ review: { match: '这次没听到背诵内容，没法比对。', content: text }, result: 'soft' })
  }
  const outcome = await turns.judge(answer, { phase: 'recite', step: 1, block: quizBlockLabel('recite') })
  if (!outcome.ok) {
    const text = `这次评价没跑成（${outcome.problem}），不拦你标记完成。`
    await turns.say(text, '这次评价没跑成，你可以直接标记完成，也可以再背一次。')
    return turns.show({ review: { match: '这次没拿到匹配度评价。', content: text }, result: 'soft' })
  }
  if (isCare(outcome.text)) {
    await turns.say(outcome.text)
    return turns.show({ result: 'soft' })
  }
  const review = parseReciteEvaluation(outcome.text)
  turns.show({ review, reviewed: true, earned: true })
  await turns.say(`匹配度评价：${review.match} 背诵内容评价：${review.content}`)
  turns.show({ result: 'soft' })
}

async function summary(turns: Turns, kind: QuizKind, told: Told): Promise<void> {
  turns.show({ phase: 'ask' })
  if (!told.heard) await summarize(turns, kind, told)
  if (!told.heard) return
  if (kind === 'copy') await questions(turns)
  else turns.show({ result: 'passed', earned: true })
  // Whoever tries again after a result begins from the beginning.
  if (turns.state().result) Object.assign(told, { text: '', heard: false })
}

const isLongEnough = ({ text }: Told) => countSpokenChars(text) >= QUIZ_MIN_SUMMARY_CHARS

/** Words of tales, and of a child in danger: the teacher tells which they are. */
const GRAVE = /[打揍骂踢抽掐摸脱割杀疼痛伤死]|[碰亲]我|想活|跳楼|救命|害怕|欺负|威胁/

/** Whether a few words are more than the beginning of a summary. */
async function isCall(turns: Turns, answer: string): Promise<boolean> {
  turns.show({ phase: 'judge' })
  const outcome = await turns.request({ phase: 'summarize', answer, assignmentId: '' })
  return outcome.ok && isCare(outcome.text)
}

/** A small child tells a summary in short sentences with pauses between them, so they count together. */
async function summarize(turns: Turns, kind: QuizKind, told: Told): Promise<void> {
  if (!isLongEnough(told)) {
    await turns.say(
      kind === 'copy'
        ? `先用至少 ${QUIZ_MIN_SUMMARY_CHARS} 个字归纳一下你抄写的这份内容（讲了什么、有什么要记的），通过后我再出 ${QUIZ_QUESTIONS} 道小题考考你。`
        : `先用至少 ${QUIZ_MIN_SUMMARY_CHARS} 个字归纳一下这份内容（讲了什么、重点是什么）。`,
    )
  }
  let needsHelp = false
  while (!isLongEnough(told)) {
    const answer = await turns.listen(QUIZ_ANSWER_WAIT_MS)
    told.text += answer
    if (isLongEnough(told)) break
    needsHelp = GRAVE.test(answer) && (await isCall(turns, told.text))
    if (needsHelp) break
    await turns.urge(
      answer
        ? `现在 ${countSpokenChars(told.text)} 个字，还差一点——再说说它讲了什么、有什么要记的（至少 ${QUIZ_MIN_SUMMARY_CHARS} 字）。`
        : '没听到你开口——想好了再说，把想到的说出来就行。',
    )
  }
  const outcome = await turns.judge(told.text, {
    phase: 'summarize',
    block: quizBlockLabel('summarize'),
    // His parents read what is kept.
    ...(needsHelp && { assignmentId: '' }),
  })
  if (!outcome.ok)
    return turns.show({ error: `点评没跑成：${outcome.problem}。${KEPT}点「${TEST_AGAIN}」就行。` })
  told.heard = true
  await turns.say(outcome.text.trim() || '归纳得可以。')
}

async function questions(turns: Turns): Promise<void> {
  turns.show({ phase: 'prep' })
  let list: string[] = []
  for (let tries = 0; tries < 2 && list.length <= QUIZ_PASS_MARK; tries++) {
    const outcome = await turns.request({ phase: 'ask' })
    if (!outcome.ok && list.length < QUIZ_PASS_MARK)
      return turns.show({ error: `题目没出好：${outcome.problem}` })
    if (outcome.ok)
      list = withoutRepeats([...list, ...parseQuestionList(outcome.text)], String).slice(0, QUIZ_QUESTIONS)
  }
  if (list.length < QUIZ_PASS_MARK)
    return turns.show({ error: `这一趟没出成题，点「${TEST_AGAIN}」再出一次。`, stuck: true })
  turns.show({ questions: list })
  const ends = { judged: 0, unanswered: 0, lost: 0 }
  for (const [at, question] of list.entries()) ends[await ask(turns, question, at + 1, list.length)]++
  const { right } = turns.state()
  const unjudged = ends.unanswered + ends.lost
  if (right < QUIZ_PASS_MARK && right + unjudged >= QUIZ_PASS_MARK)
    return turns.show({
      error: `有 ${unjudged} 题老师没判成，这次先不算。点「${TEST_AGAIN}」再来一遍。`,
      // Who only says 等一下 has reached his teacher.
      stuck: right + ends.lost >= QUIZ_PASS_MARK,
    })
  turns.show(right >= QUIZ_PASS_MARK ? { result: 'passed', earned: true } : { result: 'hard' })
}

/** Answers `lost` when the teacher couldn't be reached, and `unanswered` when he took nothing for an answer. */
async function ask(
  turns: Turns,
  question: string,
  number: number,
  count: number,
  repeats = 0,
): Promise<'judged' | 'unanswered' | 'lost'> {
  turns.show({ question: number, phase: 'ask' })
  // What he said meanwhile counts.
  if (repeats) await turns.urge(`第 ${number} 题：${question}`)
  else
    await turns.say(`第 ${number} 题（共 ${count} 题，答对 ${QUIZ_PASS_MARK} 题及以上才算完成）：${question}`)
  const answer = await turns.listen(QUIZ_QUESTION_WAIT_MS, question)
  const next = number < count ? '我们看下一题' : ''
  if (!answer) {
    await turns.say(
      `这一题没听到你开口，算不对${next && `——${next}`}。`,
      `这一题没答上来${next && `，${next}`}。`,
    )
    return 'judged'
  }
  const block = quizBlockLabel('question', number)
  const outcome = await turns.judge(answer, { phase: 'judge', question, step: number, block })
  const isOpen = outcome.ok && outcome.mark === 'again'
  if (isOpen && repeats < MOST_REPEATS) return ask(turns, question, number, count, repeats + 1)
  if (!outcome.ok || isOpen) {
    await turns.say(
      `（这一题没判成，不算你错${next && `——${next}`}。）`,
      `这一题没判成${next && `，${next}`}。`,
    )
    return isOpen ? 'unanswered' : 'lost'
  }
  const right = outcome.mark === 'right'
  if (right) turns.show({ right: turns.state().right + 1 })
  await turns.say(outcome.text.trim() || (right ? '对的，就是这个。' : '不对。'))
  return 'judged'
}
