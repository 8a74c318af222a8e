/** Finds the items of a list, also of one that stands on a single line: 1、口算一页 2、预习第5课. */
import { SUBJECT_NAMES } from '../../common/assignment/subjects'
import { circledValue, numberValue } from '../../common/text/numerals'

const NO = '\\d{1,2}|[一二三四五六七八九十]{1,2}'
/** Unit 1. and 第1、2题 are numbered themselves. */
const NUMBER = new RegExp(
  `(?:unit|lesson|module|page|part|p|第)\\s?\\d+|[\\d.]\\d+|([①-⑳⑴-⒇])|[(（](${NO})[)）]|(${NO})(?:[、．)）]|\\.(?!\\d))`,
  'gi',
)
/** 练习卷1、练习卷2 is no list. */
const BEFORE_FIRST = new RegExp(`(?:^|[^\\p{L}\\p{N}]|作业|有|是|${SUBJECT_NAMES.join('|')})$`, 'u')

/** ①, ⑴, （1）, （一）, 1、 and 一、 */
const STYLES = [/[①-⑳]/, /[⑴-⒇]/, /^\D\d/, /^[(（]/, /^\d/, /^/]
/** 2、5、3的倍数 and 一、二单元 begin with no item. */
const LIST_OF_NUMBERS = /^、[\d一二三四五六七八九十]/

interface Item {
  start: number
  end: number
}

/** The text with ； in the place of the numbers that count the items of a list. */
export function withoutItemNumbers(text: string): string {
  /** The items counted so far, for each way of numbering them. */
  const counted = new Map<number, Item[]>()
  const found = new Set<Item>()
  for (const { 0: whole, 1: circled, 2: inside, 3: plain, index } of text.matchAll(NUMBER)) {
    const number = inside ?? plain ?? ''
    const no = circled ? circledValue(circled) : numberValue(number)
    if (!no) continue
    const style = STYLES.findIndex((pattern) => pattern.test(whole))
    const items = counted.get(style) ?? []
    const item = { start: index, end: index + whole.length }
    // In 第1、2题 nothing stands between the numbers.
    if (no > 1 && no === items.length + 1 && /[\p{L}\p{N}]/u.test(text.slice(items.at(-1)!.end, index))) {
      items.push(item)
      for (const one of items) found.add(one)
      continue
    }
    const before = text.slice(Math.max(0, index - 9), index)
    const isFirst = no === 1 && BEFORE_FIRST.test(before)
    if (isFirst) counted.set(style, [item])
    // 试卷 （1） is called so.
    const isItem = (isFirst && plain) || /(?:^|\n)[^\p{L}\p{N}]*$/u.test(before)
    if (isItem && !LIST_OF_NUMBERS.test(text.slice(item.end - 1, item.end + 1))) found.add(item)
  }
  return [...found]
    .sort((a, b) => b.start - a.start)
    .reduce((done, { start, end }) => `${done.slice(0, start)}；${done.slice(end)}`, text)
}
