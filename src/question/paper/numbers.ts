/** Finds the numbers of the transcribed homework: those of parts, passages, questions and what they are made of. */
import { isPart, LEVEL, PART_NUMBER, type Style } from '../../../common/lecture/questionNumber'
import { anyValue } from '../../../common/text/numerals'
import { ROOM, WRITTEN } from './written'

export const CIRCLED_NUMBERS = '①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳'
const NUMERALS = '一二三四五六七八九十'

export interface Place {
  style: Style
  no: number
  /** Where the number stands, where its words begin, and where it ends. */
  start: number
  text: number
  end: number
  outer?: Place
  inner: Place[]
}

/** A sign before a digit ends no number: 2.4+1.6 and 3:5 are sums, and 2、3、5 is a list. */
const DOT = String.raw`(\d{1,3})[*＊]{0,2}[^\S\n]{0,9}(?:[.．](?!\d)|[:：](?!\s{0,9}\d)|、(?!\d{1,9}\s{0,9}(?:[、，,和]|$)))`
const BRACKET = String.raw`[(（]\s{0,9}(\d{1,3})\s{0,9}[)）]|(\d{1,3}(?=[)）])|[⑴-⒇])[)）]?`
const CIRCLED = `([${CIRCLED_NUMBERS}])`

/** What opens a line, or follows another number there. A group of each holds the number. */
const OPENINGS: [Style, RegExp][] = [
  ['volume', /^第\s?([ⅠⅡⅢIVX一二三四\d]{1,3})\s?卷/],
  ['volume', /^([A-D])[卷组](?=[\s(（:：]|$)/],
  ['section', /^第\s?([一二三四五六七八九十\d]{1,3})\s?大?部分/],
  ['subsection', /^第\s?([一二三四五六七八九十\d]{1,3})\s?节/],
  ['section', new RegExp(`^Part${PART_NUMBER}[.．、:：]?`, 'i')],
  ['subsection', new RegExp(`^Section${PART_NUMBER}[.．、:：]?`, 'i')],
  ['numeral', new RegExp(`^第\\s?([${NUMERALS}]{1,3})\\s?大?题[.、．:：]?`)],
  // 二、三年级 is no number.
  ['numeral', new RegExp(`^([${NUMERALS}]{1,3})\\s{0,3}[、.．:：](?![${NUMERALS}][、年月日级])`)],
  ['numeral', new RegExp(`^([${NUMERALS}]{1,3})[ \\u3000](?=\\p{Script=Han}{2}.{0,40}$)`, 'u')],
  ['roman', /^([ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩ])\s{0,3}[.．、:：]?/],
  ['roman', /^([IVX]{1,4})\s{0,3}[.．、:：]/],
  ['inner', new RegExp(`^[(（]\\s?([${NUMERALS}]{1,3})\\s?[)）][.、．]?`)],
  ['letter', /^(?:Passage|Text)\s?([A-H\d]|[一二三四])(?![a-z])[.．:：]?/i],
  ['letter', /^[【(（]?([A-F甲乙丙丁])[】)）]?[篇]?[\s\u3000]*$/],
  ['example', /^【?(?:典型)?例\s{0,3}(?:题\s?)?(\d{1,2})】?[.．、:：]?/],
  ['variant', /^【?(?:变式|练习?|(?:针对|跟踪|巩固)训练)(?:题\s?)?(\d{1,2})】?[.．、:：]?/],
  ['dot', /^第\s?(\d{1,3})\s?小?题[.、．:：]?/],
  ['dot', new RegExp(`^${DOT}`)],
  ['bracket', new RegExp(`^(?:${BRACKET})`)],
  ['circled', new RegExp(`^${CIRCLED}(?![${CIRCLED_NUMBERS}])`)],
]
/** Marks of emphasis, and the brackets for the answer before the number. */
const BEFORE = new RegExp(
  `^[\\s\\u3000#*>]{0,99}(?:(?:问题|求)[:：]?\\s?(?=[(（]\\d)|(?:[(（][\\s\\u3000A-Ga-gTF√×✓✗对错${WRITTEN}]{0,99}[)）]|_{2,99})[\\s\\u3000*]{0,9}(?=\\d))?`,
)

/** Several short questions may share a line. */
const WITHIN = new RegExp(`${DOT}|${BRACKET}|${CIRCLED}`, 'g')
/** ‹由（1）可知›, ‹第②段› and ‹①③› speak of a number. */
const SPOKEN = new RegExp(`[由如图第和与及问在将把据见从式合中${CIRCLED_NUMBERS}]$`)
/** ‹f(2)›, ‹sin(2)› and ‹P(3)› hold no number of a question. */
const FUNCTION = /(?:^|[^a-z])(?:[a-z]|sin|cos|tan|log|ln|lg)$/i
const BREAK = /[^\p{L}\p{N}]$/u
/** ‹比是4：3．求…›, ‹x＝3．› and ‹1、2、3．› end with a number of their own. */
const GOES_ON = /[:：=＝、，,+＋×÷<＜>＞≤≥~～/-]$/

export const PAGE = /^\s*【\s*第\s*[\d０-９一二三四五六七八九十]+\s*页\s*】\s*$/
const KINDS =
  '题|阅读|理解|填空|作文|写作|习作|翻译|计算|口算|判断|选择|部分|表达|听力|练习|默写|运用|应用|拓展|实验|探究|鉴赏|巩固|欣赏|积累|一[填选算写读连]'
/** The heading of a part, as opposed to a question that has a numeral for its number. */
const PART_TITLE = new RegExp(
  `^(?:[\\u4e00-\\u9fff]{0,8}(?:${KINDS})|我会.{1,4}|【(?!材料|注释|注|甲|乙|丙|链接|资料|图)[^【】]{2,12}】|【(?:知识点|考点|题型|类型|专题|模块)[^【】]{0,3}】.{0,20}?)[。！!：:]?\\s{0,9}(?:[（(].{0,60})?$`,
)
/** ‹据此完成4～5题›: from here on the text belongs to the questions that follow. */
export const GIVEN =
  /(?:完成|回答|解答|做)[^。？?\d]{0,12}(?:\d{1,3}\s?[～~\-—–－至、到和]{1,2}\s?(\d{1,3})\s?(?:小|各)?题|(?:下列|下面|后面|文后)的?(?:各|小|问|习)?题)/
/** How a question or its answer ends, as opposed to a line that was broken. */
const OVER = new RegExp(
  `[。？?！!）)=＝；;_${WRITTEN}][\\s\\u3000]{0,99}$|^[\\s\\u3000]{0,99}[A-G]\\s?[.．、 ]`,
)
/** ‹A. 用所给单词填空。› heads a part only where no other letter follows. */
const LETTERED = /^[\s\u3000#*]{0,99}([A-H])\s?[.．、](?=.{0,99}\p{Script=Han})(?!.*[B-H]\s?[.．、])\s{0,9}/u
const TASK = /填空|改写|翻译|选择|判断|完成|连词成句/
/** Stands behind the numbered questions, without a number of its own. */
const EXTRA = /^[\s\u3000#*]{0,9}[★☆]?(?:思考|附加|拓展|挑战|选做|提高|智力)题(?=[\s\u3000:：、.（(*]|$)/
export const OPTION = /^[\s\u3000]*[A-GＡ-Ｇ]\s*[.．、:：)）]/
/** Stands for a character of a figure or a formula, whose numbers are none of the paper. */
export const FIGURE = '\uE001'
/** Tables, figures, and what has room for an answer or holds one. */
export const CONTENT = new RegExp(`^[\\s\\u3000]*[|〔${FIGURE}]|${WRITTEN}|${ROOM.source}`)

const gapAt = (line: string, at: number): number =>
  /^[\s\u3000*]{0,99}/.exec(line.slice(at, at + 99))![0].length

type Counted = 'dot' | 'bracket' | 'circled'
const isCounted = (style: Style): style is Counted =>
  LEVEL[style] >= LEVEL.dot && style !== 'example' && style !== 'variant'

/** Collects the numbers of a text, line by line. */
export class Numbers {
  found: Place[] = []
  /** Where pages end, and with them most questions. */
  readonly pages: number[] = []
  /** Lines that begin something only if a question follows. */
  private unsure: Place[] = []
  /** Lines with a letter, which are options or the head of a part. */
  private lettered: Place[] = []
  /** Whether the last of them tells what to do. */
  private isTask = false
  private last = { dot: 0, bracket: 0, circled: 0 }
  /** Where the text begins that stands behind a finished question. */
  private free: number | undefined
  /** The first line there. */
  private heading: number | undefined
  /** The last question, where a line may begin the next one with a doubtful number, and which ones did. */
  private question = 0
  private isOver = true
  private isFirst = true
  private doubtful: Place[] = []

  constructor(
    private readonly length: number,
    private readonly habit: RegExp | undefined,
  ) {}

  read(line: string, start: number): void {
    if (PAGE.test(line)) {
      this.pages.push(start)
      return
    }
    this.last.dot = 0
    if (!line.trim()) return
    if (EXTRA.test(line)) this.add('title', 0, start, start + /^[\s\u3000#*]*/.exec(line)![0].length)
    const { at, isPart } = this.readDoubtful(line, start) ?? this.readOpening(line, start)
    const isPlain = at === 0
    if (isPlain && OPTION.test(line)) {
      const letter = LETTERED.exec(line)
      const no = anyValue(letter?.[1] ?? '')
      this.lettered.push(this.place('letter', no, start, start + (letter?.[0].length ?? 0)))
      this.isTask = TASK.test(line)
    }
    const isEnd = line.includes(WRITTEN) || OPTION.test(line)
    if (isPlain && !isEnd && this.free !== undefined) this.heading ??= start
    if (isPlain) this.readHeading(line, start)
    this.readWithin(line, start, at, isPart)
    if (isEnd || !isPlain) this.heading = undefined
    if (isEnd) this.free = start + line.length + 1
    else if (!isPlain) this.free = undefined
    this.isOver = isPart || OVER.test(line)
  }

  /** A number that may be none counts only where the next question is due. */
  private readDoubtful(line: string, start: number): { at: number; isPart: boolean } | undefined {
    const match = this.isOver ? this.habit?.exec(line) : undefined
    const no = Number(match?.[1])
    if (!match || !(no === this.question + 1 || (no === 1 && this.isFirst))) return undefined
    const at = match[0].length
    this.add('dot', no, start, start + at)
    this.doubtful.push(this.found.at(-1)!)
    return { at, isPart: false }
  }

  private place(style: Style, no: number, start: number, text: number): Place {
    return { style, no, start, text, end: this.length, inner: [] }
  }

  private add(style: Style, no: number, start: number, text: number): void {
    // What stands between a finished question and a new number 1 is the heading of that one.
    const { heading, isFirst, last } = this
    const isAnew =
      no === 1 && (style === 'dot' ? !isFirst : style === 'bracket' && isFirst && last.bracket > 0)
    const [letter, ...options] = this.lettered
    if (style === 'dot' && (no === 1 || this.isTask) && letter?.no && options.length === 0)
      this.unsure = [letter]
    this.lettered = []
    const begins = isAnew && heading !== undefined
    if (begins && this.unsure.length === 0) this.unsure.push(this.place('title', 0, heading, heading))
    if (LEVEL[style] <= LEVEL.dot || begins) {
      this.found.push(...this.unsure)
      this.last = { ...this.last, bracket: 0, circled: 0 }
    }
    if (style === 'bracket') this.last.circled = 0
    if (style !== 'circled') this.unsure = []
    if (isCounted(style)) this.last[style] = no
    if (style === 'dot') {
      // A certain number takes the place of the doubtful ones before it that had counted as far.
      while ((this.doubtful.at(-1)?.no ?? 0) >= no) {
        this.found.splice(this.found.lastIndexOf(this.doubtful.pop()!), 1)
      }
      this.question = no
    }
    if (LEVEL[style] <= LEVEL.dot) this.isFirst = isPart({ style })
    if (this.isFirst) this.doubtful = []
    this.found.push(this.place(style, no, start, text))
  }

  /** The numbers that a line begins with, such as ‹三、1.（2）›. */
  private readOpening(line: string, start: number): { at: number; isPart: boolean } {
    const before = BEFORE.exec(line)![0].length
    let at = before
    let begin = 0
    let style: Style | undefined
    for (;;) {
      const rest = line.slice(at, at + 100)
      const level = style ? LEVEL[style] : -1
      const found = OPENINGS.find(([next, pattern]) => LEVEL[next] > level && pattern.test(rest))
      const match = found?.[1].exec(rest)
      const no = match ? anyValue(match[1] ?? match[2] ?? '') : 0
      if (!found || !match || !no) break
      const text = at + match[0].length + gapAt(line, at + match[0].length)
      if (found[0] === 'letter' && !style && text >= line.length) {
        // Two passages may stand before the questions about both.
        const isGiven = this.unsure.some(({ style }) => style === 'letter' || style === 'given')
        if (!isGiven) this.unsure.push(this.place('letter', no, start, start + text))
        return { at: text, isPart: true }
      }
      this.add(found[0], no, start + begin, start + text)
      style = found[0]
      begin = at = text
    }
    return { at: style ? at : 0, isPart: !!style && isPart({ style }) }
  }

  private readHeading(line: string, start: number): void {
    const words = line.slice(0, 200).replaceAll(WRITTEN, '').trim()
    if (words.length < 80 && PART_TITLE.test(words)) this.unsure.push(this.place('title', 0, start, start))
    else if (GIVEN.test(line) && this.unsure.length === 0) {
      const from = this.free ?? start
      this.unsure.push(this.place('given', Number(GIVEN.exec(line)?.[1]) || 0, from, from))
    }
  }

  private readWithin(line: string, start: number, from: number, followsPart: boolean): void {
    for (const { 0: whole, 1: dot, 2: bracket, 3: half, 4: circled = '', index } of line.matchAll(WITHIN)) {
      if (index < from) continue
      const style = dot ? 'dot' : circled ? 'circled' : 'bracket'
      const no = anyValue(dot ?? bracket ?? half ?? circled)
      const before = line.slice(Math.max(0, index - 1), index)
      const isFree = !before || BREAK.test(before)
      // Only a number that goes on counting is one, or that follows the one of the part.
      if (no !== this.last[style] + 1 || SPOKEN.test(before)) continue
      if (!isFree && (dot || no === 1)) continue
      if (dot && GOES_ON.test(before)) continue
      if (bracket && FUNCTION.test(line.slice(Math.max(0, index - 4), index))) continue
      // The end of a bracket.
      if (half && /\d/.test(half) && !/[\s\u3000]/.test(before)) continue
      if (dot && no === 1 && !followsPart) continue
      if (circled && CIRCLED_NUMBERS.includes(line[index + 1] || ' ')) continue
      const text = index + whole.length
      this.add(style, no, start + index, start + text + gapAt(line, text))
    }
  }
}
