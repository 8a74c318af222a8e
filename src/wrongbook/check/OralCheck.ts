/** The spoken half of a mastery check: a teacher asks in a call, and judges each answer. */
import { createStore } from 'zustand'
import type { WrongItem } from '../../../common/records/study'
import { isCare } from '../../../common/replies/care'
import type { AnswerWait } from '../../voice/AnswerBar'
import { MOST_REPEATS, type AskingVoice } from '../../voice/SpokenAnswers'
import { requestErrorText } from '../../window/requestError'
import { CheckRequests } from './CheckRequests'
import { ORAL_CHECK_ROLE, oralCheckPrompt, oralJudgePrompt, oralWrapPrompt } from './prompts'
import {
  checkOutcome,
  checkPassed,
  missedText,
  parseOralQuestions,
  VERDICT_WORDS,
  type CheckVerdict,
  type OralQuestion,
} from './questions'

export const ORAL_ANSWER_WAIT_MS = 180_000
const SETTLE_MS = 500

export const CHECK_AGAIN = '重新检测'
const NO_QUESTIONS = `这一趟没解析出检测题，再点一次「${CHECK_AGAIN}」试试。`
const UNJUDGED = `有几问老师没能判出来，这次先不算。点「${CHECK_AGAIN}」再来一遍。`
const LEFT = '你刚才离开了，老师就先停在这里。准备好了再来一遍吧。'

/** What the teacher says of her own accord. */
const ORAL_CHECK_TEXTS = {
  open: (n: number) => `好的，请你回答以下 ${n} 个问题。`,
  skip: (last: boolean) => `这一题先跳过${last ? '' : '，我们看下一题'}。`,
  pass: (missed: string) =>
    `好的，总结一下，${missed ? `${missed}，其余答对了` : '这几题都答到点子上了'}，这一道就先过了。`,
  fail: (missed: string) => `好的，总结一下，其中${missed}，还是再准备一下再来回答吧。`,
}

export type OralPhase = 'idle' | 'prep' | 'ask' | 'wait' | 'judge' | 'sum' | 'done' | 'error'

export interface CheckLogLine {
  kind: 'ai' | 'me'
  text: string
  verdict?: CheckVerdict
}

export interface OralState {
  phase: OralPhase
  questions: readonly OralQuestion[]
  /** The place of the present question; -1 before the first. */
  at: number
  verdicts: readonly CheckVerdict[]
  lines: readonly CheckLogLine[]
  wait?: AnswerWait
  result: string
  error: string
  /** The pupil has heard that he passed. */
  told: boolean
}

const FRESH: OralState = {
  phase: 'idle',
  questions: [],
  at: -1,
  verdicts: [],
  lines: [],
  wait: undefined,
  result: '',
  error: '',
  told: false,
}

/** Whether the check ended well, also while the teacher is still saying so. */
export const oralPassed = ({ phase, verdicts }: OralState): boolean =>
  phase === 'done' && checkPassed(verdicts)

/** Ends the steps of a run that nobody follows any more. */
const OVER = new Error('over')

export class OralCheck {
  readonly state = createStore<OralState>(() => FRESH)
  readonly #requests = new CheckRequests()
  #run = 0

  constructor(
    private readonly item: WrongItem,
    private readonly stem: string,
    private readonly voice: AskingVoice,
  ) {}

  get running(): boolean {
    return !['idle', 'done', 'error'].includes(this.state.getState().phase)
  }

  async start(): Promise<void> {
    this.#end()
    const run = this.#run
    this.state.setState({ ...FRESH, phase: 'prep' })
    try {
      await this.#steps(() => {
        if (run !== this.#run) throw OVER
      })
    } catch (error) {
      if (run === this.#run) this.state.setState({ phase: 'error', error: requestErrorText(error) })
    }
  }

  /** Nobody listens any more. A check that was passed stays so. */
  stop(): void {
    this.#end()
    if (!oralPassed(this.state.getState())) this.state.setState(FRESH)
  }

  /** No teacher goes on asking an empty room. */
  leave(): void {
    const { running } = this
    this.#end()
    if (running) this.state.setState({ phase: 'error', error: LEFT, wait: undefined })
  }

  #end(): void {
    this.#run++
    this.#requests.stop()
    this.voice.breakWait()
    this.voice.hangUp()
    if (oralPassed(this.state.getState())) this.state.setState({ told: true })
  }

  /** `check` stands behind every wait. */
  async #steps(check: () => void): Promise<void> {
    const { item, stem, voice } = this
    const show = (change: Partial<OralState>) => {
      check()
      this.state.setState(change)
    }
    const add = (line: CheckLogLine) => show({ lines: [...this.state.getState().lines, line] })
    const say = async (text: string, verdict?: CheckVerdict, hint?: boolean) => {
      add({ kind: 'ai', text, verdict })
      await voice.say(text, hint)
      check()
    }
    const ask = async (prompt: string) => {
      const reply = await this.#requests.ask(prompt, ORAL_CHECK_ROLE)
      check()
      return reply
    }

    const questions = parseOralQuestions(await ask(oralCheckPrompt(item, stem)))
    if (questions.length === 0) return show({ phase: 'error', error: NO_QUESTIONS })
    show({ phase: 'ask', questions })
    await voice.connect()
    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
    await say(ORAL_CHECK_TEXTS.open(questions.length))

    const verdicts: CheckVerdict[] = []
    const judged = (verdict: CheckVerdict) => {
      verdicts.push(verdict)
      show({ verdicts: [...verdicts] })
    }
    const put = async (question: OralQuestion, at: number, repeats = 0, care = ''): Promise<void> => {
      show({ phase: 'ask', at })
      // What he said meanwhile counts.
      if (care) await say(care, undefined, true)
      else if (repeats) await say(`第 ${question.no} 问：${question.q}`, undefined, true)
      else await say(question.q)
      show({ phase: 'wait', wait: { since: performance.now(), ms: ORAL_ANSWER_WAIT_MS } })
      const judge = (answer: string) =>
        this.#requests.judge(oralJudgePrompt(item, stem, question, answer), ORAL_CHECK_ROLE)
      const isRight = async (words: string) => (await judge(words)).verdict === 'right'
      const answer = (await voice.waitAnswer(ORAL_ANSWER_WAIT_MS, { isRight })).trim()
      show({ wait: undefined })
      if (!answer && care) return judged('unjudged')
      if (!answer) {
        judged('skip')
        show({ phase: 'ask' })
        const skipped = ORAL_CHECK_TEXTS.skip(at === questions.length - 1)
        return say(skipped + (question.hint ? `给你个提示：${question.hint}` : ''), 'skip')
      }
      add({ kind: 'me', text: answer })
      show({ phase: 'judge' })
      const { verdict, explain, isOpen } = await judge(answer)
      check()
      if (isOpen && isCare(explain)) return put(question, at, repeats, explain)
      if (isOpen && repeats < MOST_REPEATS) return put(question, at, repeats + 1)
      judged(verdict)
      if (verdict === 'unjudged') add({ kind: 'ai', text: `这一问没判成：${explain}`, verdict })
      else await say(explain || VERDICT_WORDS[verdict], verdict)
    }
    for (const [at, question] of questions.entries()) await put(question, at)

    const passed = checkOutcome(verdicts)
    if (passed === undefined) {
      voice.hangUp()
      return show({ phase: 'error', error: UNJUDGED })
    }
    show({ phase: 'sum' })
    const wrap = await ask(oralWrapPrompt(item, stem, questions, verdicts)).catch(() => '')
    const line = ORAL_CHECK_TEXTS[passed ? 'pass' : 'fail'](missedText(questions, verdicts))
    show({ phase: 'done', result: [line, wrap.trim()].filter(Boolean).join('\n\n') })
    await voice.say(line)
    show({ told: passed })
    voice.hangUp()
  }
}
