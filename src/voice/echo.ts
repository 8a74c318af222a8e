/** Tells the page's own voice, heard back by the microphone, from what the pupil says. */
import type { Turn } from './aloud'
import { matchStopCommand } from './commands'
import { asksNothing } from './meaning'
import { isRequest, remarkOf } from './remarks'

/** How much of a clause must be the reading; less beside one that is, since a microphone mishears in patches. */
const ECHO = 0.6
const ECHO_BESIDE = 0.3
/** Of so few characters all, or an answer would be taken for an echo. */
const FEW = 3
/** Fewer characters at the beginning of a clause may be a word of the tutor that he speaks of: 第三题我不会. */
const SHORTEST_BEGINNING = 6
/** Nor are they an echo if he asks about them: 三角形的面积怎么算. */
const ASKS_ABOUT = /^(?:是|的|吗|呢|怎|什么|为|哪|谁|几|多少|我不)/
/** Beneath a short word the reading goes on for so many sounds. */
const BENEATH = 2
/** No mishearing makes a question of a statement. */
const ASKS = /为什么|怎么|什么|为啥|哪|谁|几|多少|吗|不懂|不会|不明白|没听|听不/g

const DIGITS = '零一二三四五六七八九'
const soundsOf = (text: string) =>
  text
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
    .replace(/\d/g, (digit) => DIGITS[Number(digit)]!)
    .replace(/[她它]/g, '他')
    .replace(/[地得]/g, '的')

/** A stretch of the reading that wasn't heard costs little, but no single sound in it is worth it. */
const SKIP = { begin: 1.5, further: 0.05 }
/** Steps along both texts: a sound of each, one that only was heard, or a stretch that only was read. */
const [HEARD, SKIPPED] = [1, 2]

/** Where in the reading each sound that was heard stands; -1 for those that aren't there in its order. */
function places(heard: string, read: string): number[] {
  const width = read.length + 1
  const steps = new Uint8Array((heard.length + 1) * width)
  const skips = new Uint8Array((heard.length + 1) * width)
  let row = new Float64Array(width)
  for (let i = 1; i <= heard.length; i++) {
    const next = new Float64Array(width)
    next[0] = i
    steps[i * width] = HEARD
    let skip = Infinity
    for (let j = 1; j < width; j++) {
      const [begun, gone] = [next[j - 1]! + SKIP.begin, skip + SKIP.further]
      skip = Math.min(begun, gone)
      if (gone < begun) skips[i * width + j] = 1
      const costs = [row[j - 1]! + (heard[i - 1] === read[j - 1] ? 0 : 1), row[j]! + 1, skip]
      next[j] = Math.min(...costs)
      // The reading comes back once: what is said again behind it is the pupil's.
      const step = costs[HEARD] === next[j] ? HEARD : costs.indexOf(next[j]!)
      steps[i * width + j] = step
    }
    row = next
  }
  const found = new Array<number>(heard.length).fill(-1)
  let j = row.indexOf(Math.min(...row))
  for (let i = heard.length; i > 0;) {
    const at = i * width + j
    if (steps[at] === SKIPPED) {
      for (let more = 1; more; j--) more = skips[i * width + j]!
      continue
    }
    i--
    if (steps[at] === HEARD) continue
    j--
    if (heard[i] === read[j]) found[i] = j
  }
  return found
}

/** A stretch of what was heard up to a mark, with the place of each of its sounds in the reading. */
interface Clause {
  text: string
  sounds: string
  found: readonly number[]
}

function clausesOf(heard: string, read: string): Clause[] {
  const found = places(soundsOf(heard), read)
  return (heard.match(/[^，。！？；：、,!?;…]+[，。！？；：、,!?;…]*/g) ?? []).map((text) => {
    const sounds = soundsOf(text)
    return { text, sounds, found: found.splice(0, sounds.length) }
  })
}

const shareOf = ({ found }: Clause) => found.filter((at) => at >= 0).length / Math.max(1, found.length)
const isRead = (clause: Clause) => shareOf(clause) >= (clause.found.length <= FEW ? 1 : ECHO)

/** How much of its beginning is the reading. */
function beginningOf({ found }: Clause): number {
  let [score, best, length] = [0, 0, 0]
  for (const [i, at] of found.entries()) {
    score += at < 0 ? -2 : 1
    if (score > best) [best, length] = [score, i + 1]
  }
  return length
}

/** Whether the reading goes on in its place behind the beginning, and only a sound of it was misheard. */
const goesOn = ({ found }: Clause, beginning: number): boolean =>
  found.some((at, i) => i >= beginning && at - found[beginning - 1]! === i - beginning + 1)

/** A clause without so many sounds of its beginning. */
const behind = ({ text }: Clause, length: number): string => sliceSounds(text, length)

/** A text from one of its sounds to another, with the marks behind them. */
function sliceSounds(text: string, begin: number, end = Infinity): string {
  let at = 0
  return [...text]
    .filter((character) => {
      at += soundsOf(character).length
      return at > begin && at <= end
    })
    .join('')
}

/** Whether the clause stands where the reading was, next to one that is an echo: a microphone mishears in patches. */
function isPatch({ found }: Clause, before?: Clause, after?: Clause): boolean {
  const reach = found.length + 4
  const end = before && isRead(before) ? Math.max(...before.found) : Infinity
  const begin = after && isRead(after) ? Math.min(...after.found.filter((at) => at >= 0)) : -Infinity
  const near = found.filter((at) => (at > end && at <= end + reach) || (at < begin && at >= begin - reach))
  return near.length >= found.length * ECHO_BESIDE
}

/** An answer of one word or number, which no mishearing makes of a reading. */
const ANSWER =
  /^[嗯呃是选]*(?:[负零一二两三四五六七八九十百千万半点分之]+\p{L}{0,2}|[a-e]|不?对|错|不?是|不会|不知道|没有)[的了]?$/u

/** What he wants of whoever reads to him, however few characters it has. */
function wishIn(heard: string, read: string): string | undefined {
  for (let end = heard.length; end > 0 && end >= heard.length - BENEATH; end--) {
    const word = heard.slice(0, end)
    if (matchStopCommand(word)) return word
    if (!read.includes(word.at(-1)!)) break
  }
  return isRequest(heard) ? heard : undefined
}

/** A nod, a command, or a sound such as laughter. */
const isIdle = (text: string) => asksNothing(text) || remarkOf(text) === 'filler'

/** What the pupil said of a clause. */
function ownPart(clause: Clause, read: string, before?: Clause, after?: Clause): string {
  const { sounds, found, text } = clause
  const beginning = beginningOf(clause)
  const rest = sounds.slice(beginning)
  const wish = beginning || !isRead(clause) ? wishIn(rest, read) : undefined
  if (wish) return wish === sounds ? text : wish
  if (beginning && ANSWER.test(rest) && !goesOn(clause, beginning)) return behind(clause, beginning)
  // Behind the last word of the reading comes his answer.
  if (beginning > FEW && rest.length > read.length - 1 - found[beginning - 1]!)
    return behind(clause, beginning)

  const asks = [...sounds.matchAll(ASKS)].some(({ 0: asking, index }) =>
    [...asking].some((_, i) => found[index + i]! < 0),
  )
  if (!asks && (isRead(clause) || isPatch(clause, before, after))) {
    // A microphone mishears here and there, not from one sound on to the end.
    const isOwn = beginning > FEW && rest.length >= FEW && found.slice(beginning).every((at) => at < 0)
    return isOwn ? behind(clause, beginning) : ''
  }
  const nod = [rest, ...(found.at(-1)! >= 0 ? [rest.slice(0, -1)] : [])].find(isIdle)
  if (nod) return nod === sounds ? text : nod
  // He went on where the reading was cut short.
  const isCut = beginning >= SHORTEST_BEGINNING && !ASKS_ABOUT.test(rest)
  return isCut ? behind(clause, beginning) : text
}

/** A child takes at least so many moments for a sound. */
const SOUND = 2

/** What he said when it is known about when he spoke: the reading breaks off there, at best behind its last words. */
function ownTurn(text: string, read: string, { before, own, after }: Turn): string {
  const heard = soundsOf(text)
  const isAll = !before || own >= heard.length * SOUND
  // However loud it was, so much of it in its order is the reading.
  if (read.includes(heard) && (!isAll || heard.length > FEW + 1)) return ''
  const length = (moments: number) => Math.round((heard.length * moments) / (before + own + after))
  const steps = [0, 1, -1, 2, -2]
  const goesOn = (sounds: number) => sounds > 0 && read.endsWith(heard.slice(-sounds))
  const end = heard.length - (after ? (steps.map((step) => length(after) + step).find(goesOn) ?? 0) : 0)
  const about = Math.min(length(before), end - 1)
  const near = steps.map((step) => about + step).filter((at) => at > 0 && at < end)
  const behind = (sounds: number) =>
    near.find((at) => at >= sounds && read.endsWith(heard.slice(at - sounds, at)))
  const begin =
    behind(2) ??
    (isAll ? 0 : undefined) ??
    behind(1) ??
    near.toSorted((a, b) => a - b).find((at) => !read.includes(heard.slice(at - 1, at + 1))) ??
    about
  return sliceSounds(text, begin, end)
}

/**
 * What was heard without the words that were being read; an echo comes in their order, and each only once. `turn` tells
 * when the pupil spoke, if his loudness did.
 */
export function withoutEcho(heard: string, read: string, turn?: Turn): string {
  const sounds = soundsOf(read)
  if (!sounds) return heard
  if (turn && soundsOf(heard)) return ownTurn(heard, sounds, turn)
  const clauses = clausesOf(heard, sounds)
  const own = clauses.map((clause, i) => ownPart(clause, sounds, clauses[i - 1], clauses[i + 1]))
  return own.join('').trim()
}
