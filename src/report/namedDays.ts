/** The days that a question names by their date, by a holiday, or from one to another. */
import { numberValue } from '../../common/text/numerals'
import { addDays, dayStr, mondayOf, parseYearMonth, readDay } from '../../common/time/days'

const NUMERALS = '一二三四五六七八九十'
const MONTH = `(\\d{1,2}|十?[${NUMERALS}])月`
const DAY = `(\\d{1,2}|[${NUMERALS}]{1,3})`
/** 10号 and 十五号, but no 3号卷 */
const DAY_ALONE = new RegExp(
  `(?<![\\d第月${NUMERALS}])(\\d{1,2}|[${NUMERALS}]{1,3}(?=号))[号日](?![卷题本楼线])`,
  'g',
)
const DATE = new RegExp(`(?:(\\d{4})年)?(?<![\\d${NUMERALS}个])${MONTH}(?:份|${DAY}[日号])?(?!考)`, 'g')

const TO = '[到至~～—-]+'
const DATES = new RegExp(`(?:${MONTH})?${DAY}[日号]?${TO}(?:${MONTH})?${DAY}[日号]`)
const WEEK = '个?(?:周|星期|礼拜)'
const WEEKDAY = '([一二三四五六日天])'
const WEEKDAYS = new RegExp(`(上*|[这本])${WEEK}${WEEKDAY}${TO}(?:[上这本]*${WEEK})?${WEEKDAY}`)
/** Those that begin with the same month each year. */
const HOLIDAYS: readonly (readonly [words: RegExp, month: string, days: number])[] = [
  [/元旦/, '1', 3],
  [/五一|劳动节/, '5', 5],
  [/国庆|十一(?:假期|长假|放假)/, '10', 7],
]

/** How many weeks or months 上 and 上上 go back, and 这 doesn't. */
const back = (which: string): number => which.replace(/[^上]/g, '').length

/** Parts of a month that are called by a name; the last one goes on to its end. */
const PARTS: readonly (readonly [words: string, days: string])[] = [
  ['初|上旬', '1日到10日'],
  ['中旬', '11日到20日'],
  ['底|末|下旬|最后几天', '21日到31日'],
  ['上半个?月', '1日到15日'],
  ['下半个?月', '16日到31日'],
  ['[头第]一个?(?:周|星期|礼拜)', '1日到7日'],
]
const OF_MONTH = new RegExp(`(上+|[这本])个?月份?的?(${DAY}(?:[日号]|${TO}))`, 'g')

/** The text with other ways to say a date as dates: 12.8, 上个月10号, 11月初. */
export function withDates(text: string, today: string): string {
  const { m } = parseYearMonth(today)
  const dated = text.replace(/(\d{1,2})[./](\d{1,2})(?![\d个小分倍%h])/g, '$1月$2日')
  return PARTS.reduce(
    (text, [words, days]) =>
      text.replace(
        new RegExp(`([\\d${NUMERALS}上个这本]月)份?的?(?:${words})`, 'g'),
        (_, month: string) => month + days,
      ),
    dated,
  ).replace(OF_MONTH, (_, which: string, day: string) =>
    // One of this month that is still to come must not become last year's.
    back(which) ? `${((m + 11 - back(which)) % 12) + 1}月${day}` : day,
  )
}

/** The latest such day that has come, without a month one of this month or of the one before; empty for none. */
function lately(month: string, day: string, today: string): string {
  const { y } = parseYearMonth(today)
  const here = today.slice(0, 7)
  const months = month
    ? [y, y - 1].map((year) => `${year}-${numberValue(month)}`)
    : [here, addDays(`${here}-01`, -1).slice(0, 7)]
  return (
    months.map((of) => readDay(`${of}-${numberValue(day)}`)).find((found) => found && found <= today) ?? ''
  )
}

const monthEnd = (day: string): string => {
  const { y, m } = parseYearMonth(day)
  return dayStr(new Date(y, m, 0))
}

/** From one day to another as in 12月1号到7号, 上周一到周五 and 国庆, as far as they have come; nothing if none has. */
export function stretchIn(text: string, today: string): readonly [first: string, last: string] | undefined {
  const until = (first: string, last: string) => [first, last < first || last > today ? today : last] as const
  const [week, which = '', ...weekdays] = WEEKDAYS.exec(text) ?? []
  if (week) {
    const monday = addDays(mondayOf(today), -7 * back(which))
    const [first = '', last = ''] = weekdays.map((day) =>
      addDays(monday, '一二三四五六日'.indexOf(day.replace('天', '日'))),
    )
    if (which && first > today) return undefined
    // Where no week is named, it is the last one in which these days are over.
    return !which && last > today ? [addDays(first, -7), addDays(last, -7)] : until(first, last)
  }
  const [dates, month = '', day = '', lastMonth = month, lastDay = ''] = DATES.exec(text) ?? []
  const first = dates ? lately(month, day, today) : ''
  // Not every month has a 31st.
  if (first) return until(first, lately(lastMonth, lastDay, today) || monthEnd(first))
  const [, start = '', length = 0] = HOLIDAYS.find(([words]) => words.test(text)) ?? []
  const holiday = start && lately(start, '1', today)
  // The coming one is nearer, and nothing has happened in it yet.
  if (!holiday || holiday < addDays(today, -180)) return undefined
  return until(holiday, addDays(holiday, length - 1))
}

/** The earliest day that a question names by its date; empty without one. */
export function firstNamed(text: string, today: string): string {
  const dates = [...text.matchAll(DATE)].map(([, year, month = '', day = '1']) =>
    year ? readDay(`${year}-${numberValue(month)}-${numberValue(day)}`) : lately(month, day, today),
  )
  const days = [...text.matchAll(DAY_ALONE)].map(([, day = '']) => lately('', day, today))
  return [...dates, ...days].filter((day) => day && day <= today).sort()[0] ?? ''
}
