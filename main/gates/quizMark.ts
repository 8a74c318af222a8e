import type { QuizTurnReply } from '../../common/records/gates'

const MARKS: Readonly<Record<string, QuizTurnReply['mark']>> = {
  背全: 'pass',
  还差: 'miss',
  对: 'right',
  错: 'wrong',
}

/** Takes the verdict off a reply; models put it at the very beginning or at the end of the first line. */
export function readMark(reply: string): QuizTurnReply {
  const text = reply.trim()
  const ahead = /^\[([^\]]{1,4})\]/.exec(text)
  const verdict = ahead && MARKS[ahead[1]!]
  if (verdict) return { text: text.slice(ahead[0].length).trim(), mark: verdict }

  const [first = '', ...rest] = text.split(/\r?\n/).filter((line) => line.trim())
  const line = first.trimEnd()
  const behind = /\[([^\]]{1,4})\]$/.exec(line)
  const late = behind && MARKS[behind[1]!]
  if (late) return { text: [line.slice(0, behind.index).trimEnd(), ...rest].join('\n'), mark: late }
  return { text, mark: '' }
}
