/** Reads the numbers of the transcribed homework as a tree. */
import { isPart, LEVEL } from '../../../common/lecture/questionNumber'
import { FIGURE, Numbers, type Place } from './numbers'
import { goesOn, ownEnd } from './ending'
import { ROOM, WRITTEN } from './written'

/** Numbers in notes on figures and in formulas are none of a question. */
const withoutFigures = (printed: string): string =>
  printed.replace(/〔[^〔〕\n]{0,2000}〕|\$[^$\n]{1,300}\$/g, (found) => FIGURE.repeat(found.length))

/** Some sheets write ‹2.3 个工人› for question 2, others ‹2 隋朝› without any sign. */
function habitOf(text: string): RegExp | undefined {
  const dots = text.match(/^[\s\u3000*]{0,9}\d{1,2}\s?[.．、](?!\d).?/gm) ?? []
  if (dots.length === 0) return /^[\s\u3000]{0,9}(\d{1,2})[ \u3000]+(?=[\p{Script=Han}A-Za-z“"《])/u
  const isTight = dots.every((dot) => /[.．]\S$/.test(dot))
  return isTight ? /^[\s\u3000]{0,9}(\d{1,2})[.．](?=\d)/ : undefined
}

/** `printed` is the text without what was written by hand, and holds its positions. */
export function questionTree(printed: string): Place[] {
  const text = withoutFigures(printed)
  const numbers = new Numbers(text.length, habitOf(text))
  let start = 0
  for (const line of text.split('\n')) {
    numbers.read(line, start)
    start += line.length + 1
  }
  return withoutOptions(nested(numbers, text), text)
}

/** ‹6×3 和（　　）的得数相同。① 6+3　② 9×2›: such numbers are answers to choose from. */
function withoutOptions(places: Place[], text: string): Place[] {
  const isChoice = ({ text: start, inner }: Place) =>
    inner.length > 1 &&
    inner.every((one) => one.style === 'circled' && !/[？?]/.test(text.slice(one.text, one.end))) &&
    // ‹在（　）里画√› is no blank.
    /[(（][\s\u3000\uE000]{0,99}[)）](?![里内中])/.test(text.slice(start, inner[0]!.start)) &&
    !inner.some((one) => ROOM.test(text.slice(one.text, one.end))) &&
    // Only a question has an answer of its own.
    !inner.slice(0, -1).some((one) => text.slice(one.text, one.end).includes(WRITTEN))
  const options = new Set<Place>()
  for (const place of places) if (isChoice(place)) for (const one of place.inner.splice(0)) options.add(one)
  return places.filter((place) => !options.has(place))
}

/** A place ends where the next one of its level or a higher one begins, and a question mostly with its page. */
function nested({ found: places, pages }: Numbers, text: string): Place[] {
  const open: Place[] = []
  const close = (end: number, isOver: (place: Place) => boolean) => {
    while (open.length > 0 && isOver(open.at(-1)!)) open.pop()!.end = end
  }
  /** Whether it is a further part of the question before it. */
  const follows = ({ style, no }: Place) => {
    const before = open.findLast((one) => one.style === style) ?? open.at(-1)
    const isNext = no === (before?.style === style ? before.no + 1 : 1)
    return isNext && before && !isPart(before) && LEVEL[style] > LEVEL.dot
  }
  let page = 0
  const turn = (place?: Place) => {
    const end = pages[page++]!
    const [mark = '', next = ''] = /^[^\n]*\s+([^\n]{0,99})/.exec(text.slice(end, end + 600)) ?? []
    const isNumber = place && place.start < end + mark.length
    // Further parts of a question may stand on the next page.
    const level = place && follows(place) ? LEVEL[place.style] : LEVEL.dot
    if (isNumber || !goesOn(end, open.at(-1), next, text))
      close(ownEnd(end, open.at(-1), text), (one) => LEVEL[one.style] >= level)
  }
  for (const place of places) {
    while ((pages[page] ?? Infinity) <= place.start) turn(place)
    // What is given for questions 4 and 5 is none of 6.
    const isPast = ({ style, no }: Place) =>
      style === 'given' && no > 0 && place.style === 'dot' && place.no > no
    close(
      isPart(place) ? ownEnd(place.start, open.at(-1), text) : place.start,
      (one) => LEVEL[one.style] >= LEVEL[place.style] || isPast(one),
    )
    place.outer = open.at(-1)
    place.outer?.inner.push(place)
    open.push(place)
  }
  while (page < pages.length) turn()
  close(ownEnd(text.length, open.at(-1), text), (one) => !isPart(one))
  return places
}
