import { simplified } from '../../common/text/simplified'
import { findVerdict } from '../../common/replies/verdicts'
import { withoutWrapping } from '../../common/replies/wrapping'
import type { QuizTurnReply } from '../../common/records/gates'

const MARKS: Readonly<Record<string, QuizTurnReply['mark']>> = {
  背全: 'pass',
  还差: 'miss',
  对: 'right',
  正确: 'right',
  答对: 'right',
  错: 'wrong',
  错误: 'wrong',
  答错: 'wrong',
}

const MARK = String.raw`[[【［「]{1,2}\s?(${Object.keys(MARKS).join('|')})\s?[\]】］」]{1,2}`
const AHEAD = new RegExp(`^[#>\\s]*${MARK}`)
const BEHIND = new RegExp(`${MARK}$`)

/** Takes the verdict off a reply; models put it at the beginning or at the end of a line, mostly the first. */
export function readMark(reply: string): QuizTurnReply {
  const text = withoutWrapping(reply)
  const lines = text.split('\n').filter((line) => line.trim())
  for (const [at, line] of lines.entries()) {
    const plain = line.replaceAll('**', '').trim()
    const found = AHEAD.exec(simplified(plain)) ?? BEHIND.exec(simplified(plain))
    if (!found) continue
    const rest = (plain.slice(0, found.index) + plain.slice(found.index + found[0].length)).trim()
    const said = [...lines.slice(0, at), rest, ...lines.slice(at + 1)].filter(Boolean)
    return { text: said.join('\n'), mark: MARKS[found[1]!]! }
  }
  return { text, mark: '' }
}

/** The verdict on an answer, also when it came as a word of its own. */
export function readJudgement(reply: string): QuizTurnReply & { isContrary?: true } {
  const found = findVerdict(reply)
  if (!found) return readMark(reply)
  const { verdict, rest, ...doubt } = found
  return { text: rest, mark: verdict, ...doubt }
}
