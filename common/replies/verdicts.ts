/** Finds what a reply says about right and wrong; a sentence that only holds such a word is no verdict. */

const RIGHT =
  '(?:回答|答案|作答|判断|完全|全部|基本)?(?:合格|正确|对)|答对|做对|没错|通过|[✅✓✔☑√]\\uFE0F?|right|correct|true|yes|pass|passed'
const WRONG =
  '(?:回答|答案|作答|判断)?(?:(?:部分|不完全|不够|还不|一半)(?:合格|正确|对)|不合格|不太合格|未合格|没有?合格|不正确|不太正确|错误|有误|不对|不太对|错)|答错|做错|(?:未|没有?|不)通过|[❌✗✘×]\\uFE0F?|wrong|incorrect|false|no|fail|failed'
const VERDICT = new RegExp(
  // A label before it that speaks of the judgement, or a sign of the same meaning, then the word, then nothing, a sign, or the closing bracket of the word.
  `^(?:[^\\s:：]{0,8}(?:判|结果|结论|评|批改|是否)[^\\s:：]{0,6}[:：]\\s?)?(?:[✅✓✔☑√❌✗✘×]\\uFE0F?\\s?(?=${WRONG}|${RIGHT}))?([【\\[「『（(]?)\\s?(?:(${WRONG})|(${RIGHT}))了?\\s?(?:[】\\]」』）)]|(?=$|[。.！!，,、；;：:\\s✅❌✓✗✔✘]))`,
  'iu',
)

export type Verdict = 'right' | 'wrong'

interface FoundVerdict {
  verdict: Verdict
  /** The reply without the verdict, for the pupil to read. */
  rest: string
}

const LINE_MAX = 400

/** The first line that is a verdict or begins with one; null when there is none, and it has to be asked again. */
export function findVerdict(reply: string): FoundVerdict | null {
  const lines = reply.trim().split('\n')
  for (const [i, line] of lines.entries()) {
    const plain = line
      .slice(0, LINE_MAX)
      .replace(/[*_`#>]/g, '')
      .trim()
    const found = VERDICT.exec(plain)
    if (!found) continue
    const behind = (plain + line.slice(LINE_MAX))
      .slice(found[0].length)
      .replace(/^[\s。.！!，,、；;：:✅❌✓✗✔✘\uFE0F]+/u, '')
    return { verdict: found[2] ? 'wrong' : 'right', rest: [behind, ...lines.slice(i + 1)].join('\n').trim() }
  }
  return null
}

/** A yes or no in JSON, which models also write as a word or a number. */
export function truthOf(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value
  if (value === 1 || value === 0) return value === 1
  if (typeof value !== 'string') return undefined
  const word = value.trim()
  if (/^(?:1|是|y)$/i.test(word)) return true
  if (/^(?:0|否|n)$/i.test(word)) return false
  const found = findVerdict(word)
  return found ? found.verdict === 'right' : undefined
}
