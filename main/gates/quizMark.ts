import { simplified } from '../../common/text/simplified'
import { asksAgain, findVerdict } from '../../common/replies/verdicts'
import { withoutSigns } from '../../common/text/signs'
import { withoutWrapping } from '../../common/replies/wrapping'
import type { QuizTurnReply } from '../../common/records/gates'

const MARKS: Readonly<Record<string, QuizTurnReply['mark']>> = {
  背全: 'pass',
  还差: 'miss',
  对: 'right',
  错: 'wrong',
}

const TAG = new RegExp(`(?<=^|[\\s，。！：:])[[【](${Object.keys(MARKS).join('|')})[\\]】]\\s*`)

/** Takes the mark off a reply, which stands in its first line. */
export function readMark(reply: string): QuizTurnReply {
  const text = withoutWrapping(reply)
  const [first = '', ...others] = withoutSigns(text)
    .split('\n')
    .filter((line) => line.trim())
  const found = TAG.exec(simplified(first))
  if (!found) return { text, mark: '' }
  const said = first.slice(0, found.index) + first.slice(found.index + found[0].length)
  return { text: [said.trim(), ...others].filter(Boolean).join('\n'), mark: MARKS[found[1]!]! }
}

/** The verdict on an answer, also when it came as a word of its own. */
export function readJudgement(reply: string): QuizTurnReply & { isContrary?: true } {
  const found = findVerdict(reply)
  if (!found) return asksAgain(reply) ? { text: '', mark: 'again' } : readMark(reply)
  const { verdict, rest, ...doubt } = found
  return { text: rest, mark: verdict, ...doubt }
}
