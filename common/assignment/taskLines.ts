/** Tells a text that is learnt or copied from the lines around it that only say what to do with it. */
import { lexicon, withGaps } from '../text/lexicon'
import { isWordEntry, WORD_ROW } from '../text/wordEntry'
import { withoutTitles } from './bookTitles'
import { SUBJECT_NAMES } from './subjects'
import { codesInWords, type Way, WAYS } from './typeWords'

/** What messages about homework are made of. */
export const homeworkWords = lexicon<Way | 'asks' | 'says'>(`${WAYS}
asks  签字 打卡 督促 明天*检查 周#*检查 抽查 记熟 脱稿 晨诵 视频 小测 回复 谢谢配合 温馨提示
says  写字 练字 书法 作业 内容 古诗 生字 段 #课 #单元 #个 #分钟 #年级 #月#日 今天 今日 今晚 明天 周# 周末 晚上
says  请 谢谢 家长 老师 同学 给我 帮我 我要 让我 找我 自我介绍 我今天 我们今天 homework ${SUBJECT_NAMES.join(' ')}
`)
const ASKING = ['recite', 'copy', 'asks']

/** An English word takes the room of two characters. */
const count = (text: string) => text.replace(/[a-z']+/gi, '一一').match(/\p{L}/gu)?.length ?? 0

/**
 * Whether something to learn stands behind a colon: sentences, a list of words, or more than a name has. The longest
 * names are such as 从百草园到三味书屋.
 */
function hasText(before: string, gap: string): boolean {
  const [, label = '', behind = ''] = /^(.*?[:：])(.*)/.exec(gap) ?? []
  const clauses = behind.split(/[，。！？；,;!?]/).filter(count)
  const names = behind.split(/[、，,：]/).filter(count)
  return (
    names.some((name) => count(name) > 12) ||
    (clauses.length > 1 && count(behind) > 5) ||
    (names.length > 2 && /[字词]/.test(before + label))
  )
}

/** 数学：练习册第5页, 【英语】 */
const OF_SUBJECT = new RegExp(String.raw`^\P{L}*(?:${SUBJECT_NAMES.join('|')})(?:作业)?\s*[:：】]`, 'u')

interface Line {
  text: string
  /** It only speaks of homework. */
  isTask: boolean
  asks: boolean
}

function read(line: string, isFirst = false): Line {
  const isLearnt =
    /[，,]\s*$|[=＝]/.test(line) ||
    (WORD_ROW.test(line.trim()) && !/[背抄默]/.test(line)) ||
    (!isFirst && isWordEntry(line))
  // ‹背诵 床前明月光 疑是地上霜› has its text behind a label too.
  const text = withoutTitles(line).replace(/(?<=\p{Script=Han})\s+/gu, '：')
  const words = homeworkWords(text)
  const asking = words.find(({ kind }) => ASKING.includes(kind))
  const isMessage = withGaps(text, words).every(
    ({ kind, text: gap, at }) =>
      kind !== '?' ||
      (count(gap) <= (asking ? 16 : 4) &&
        // A pupil's text tells of me and him, a message hardly behind its first line.
        (isFirst || !/[我他她]|\bI\b/.test(gap)) &&
        !(asking && asking.at < at && hasText(text.slice(0, at), gap))),
  )
  const isTask = words.length > 0 && isMessage && !isLearnt
  return { text: line, isTask, asks: isTask && (!!asking || OF_SUBJECT.test(line)) }
}

/** Whether a line only says what to do: ‹每个抄三遍，明天听写›, ‹这首诗背熟，下周班会每人上台›. */
export const isTask = (line: string): boolean => read(line).isTask

const POINT = /^\s*(?:\d{1,2}\s?[.．、]|[①-⑳◎○●]|\p{Extended_Pictographic}|[一二三四五六七八九]、)/u

/**
 * The text without the lines above and below it that ask for something, or nothing where there is no text. What only
 * may be homework stays: a pupil can cut it away, but doesn't miss a line of his speech that isn't there.
 */
export function withoutTasks(text: string): string {
  const lines = text.split('\n').map((line, at, all) => read(line, at === 0 && all.length > 1))
  // Beside ‹1.背诵课文› the other points are homework too: ‹2.数数1-100›.
  const points = lines.filter((line) => POINT.test(line.text))
  if (points.some(({ asks }) => asks) && points.filter(({ isTask }) => isTask).length * 2 >= points.length)
    for (const point of points) point.isTask = point.asks = true
  const isLearnt = ({ text, isTask }: Line) => !!text.trim() && !isTask
  const first = lines.findIndex(isLearnt)
  if (first < 0) return lines.some(({ asks }) => asks) || codesInWords(text).includes('copy') ? '' : text
  const last = lines.findLastIndex(isLearnt)
  const start = lines.slice(0, first).findLastIndex(({ asks }) => asks) + 1
  const end = lines.findIndex(({ asks }, at) => at > last && asks)
  if (!start && end < 0) return text
  const left = lines.slice(start, end < 0 ? undefined : end).map((line) => line.text)
  const found = left.join('\n').replace(/^\s*\n|\s+$/g, '')
  // ‹小池› or ‹声音洪亮› alone
  return found.length > 6 ? found : ''
}
