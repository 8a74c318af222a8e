/** Finds the question that the heading of a report means, in the tree of the homework's numbers. */
import { isPart, LEVEL, type QuestionPath, type Step, type Style } from '../../common/lecture/questionNumber'
import { canMean, likeness, likenessInSigns, wordsOf } from './likeness'
import { isStrange, strangeness } from './kind'
import { unnumbered } from './paper/unnumbered'
import type { Place } from './paper/numbers'
import { inContext, outermost, textOf, titleOf, type Paper } from './paper/paper'

interface FoundQuestion {
  /** The innermost place that the heading names; none where only the question around it can be found. */
  own?: Place
  /** The question that it belongs to, with all its parts. */
  whole: Place
}

/** How far a number on the paper is from what the heading writes; others don't fit at all. */
const STYLES: Partial<Record<Style, Partial<Record<Style, number>>>> = {
  volume: { volume: 0, section: 1 },
  section: { section: 0, volume: 1, subsection: 1, roman: 1, numeral: 1 },
  subsection: { subsection: 0, section: 1, letter: 1, inner: 1 },
  numeral: { numeral: 0, roman: 1, section: 1, inner: 2, dot: 3, bracket: 5 },
  roman: { roman: 0, numeral: 1, section: 1 },
  inner: { inner: 0, letter: 1, bracket: 2, numeral: 3 },
  letter: { letter: 0, inner: 1, section: 1 },
  example: { example: 0, dot: 4 },
  variant: { variant: 0 },
  dot: { dot: 0, numeral: 0, roman: 1, bracket: 2, circled: 4, example: 5, inner: 5 },
  bracket: { bracket: 0, circled: 1, dot: 2, inner: 2 },
  circled: { circled: 0, bracket: 1, dot: 2 },
}

const isNumbered = (place: Place): boolean => isPart(place) && place.no > 0

/** Whether questions of their own stand in a part. */
const holdsQuestions = (place: Place): boolean =>
  isPart(place) && place.inner.some((inner) => LEVEL[inner.style] <= LEVEL.dot || holdsQuestions(inner))

/** A few words to write count as one question: ‹一、看拼音写词语。1. bèi lěi　2. hū xī›. */
const isShortPart = ({ style, text, end }: Place, step: Step): boolean =>
  style === 'numeral' && step.style === 'numeral' && end - text < SHORT_PART

const SHORT_PART = 120

/** Styles differ that much only where the heading's own isn't used. */
const FOREIGN = 2
const VERY_FOREIGN = 4

/** What is wrong with a place as the end of the path, or nothing when it doesn't fit. */
function misfit(
  place: Place,
  steps: readonly Step[],
  stylesBeside: (outer?: Place) => ReadonlySet<Style>,
): number | undefined {
  const step = steps.at(-1)
  const own = step && place.no === step.no ? STYLES[step.style]?.[place.style] : undefined
  if (own === undefined) return undefined
  if (own >= FOREIGN && stylesBeside(own < VERY_FOREIGN ? place.outer : undefined).has(step!.style))
    return undefined
  let cost = own
  let left = steps.length - 1
  let hasPart = isNumbered(place)
  let isPartMeant = step!.style === 'numeral' && !isPart(place)
  for (let outer = place.outer; outer; outer = outer.outer) {
    const next = steps[left - 1]
    const fits = next && outer.no === next.no ? STYLES[next.style]?.[outer.style] : undefined
    if (fits !== undefined) {
      cost += fits
      left--
      isPartMeant ||= next!.style === 'numeral' && !isPart(outer)
    } else if (!isPart(outer)) return undefined
    hasPart ||= isNumbered(outer)
  }
  // On a paper that has parts with such numbers, it names one of them.
  if (isPartMeant && hasPart) return undefined
  if (left === 0) return cost
  const areParts = steps.slice(0, left).every(({ style }) => isPart({ style }))
  return areParts && !hasPart ? cost + 5 : undefined
}

/** Whether a part that is a question itself has that name. */
export const isNamed = (paper: Paper, place: Place, name: string): boolean =>
  name.length > 1 && isPart(place) && !holdsQuestions(place) && titleOf(paper, place).startsWith(name)

/** From this cost on, an item without a number of its own is as likely to be meant. */
const UNSURE = 2

interface Candidate {
  place: Place
  cost: number
}

function candidates(places: readonly Place[], steps: readonly Step[]): Candidate[] {
  const known = new Map<Place | undefined, ReadonlySet<Style>>()
  const stylesBeside = (outer?: Place) => {
    const styles = known.get(outer) ?? new Set((outer?.inner ?? places).map(({ style }) => style))
    known.set(outer, styles)
    return styles
  }
  return places.flatMap((place) => {
    const cost = misfit(place, steps, stylesBeside)
    const isWhole = !holdsQuestions(place) || (steps.length === 1 && isShortPart(place, steps[0]!))
    return cost === undefined || !isWhole ? [] : [{ place, cost }]
  })
}

/** No paper has more questions with one number. */
const MOST = 100

/** How much more another question must be like the report to take the place of the one that the number names. */
const MUCH = 0.15

const HALF = 0.5

export function findQuestion(paper: Paper, path: QuestionPath, asked: string): FoundQuestion | undefined {
  const { places } = paper
  for (let steps = path.steps; steps.length > 0; steps = steps.slice(0, -1)) {
    const found = candidates(places, steps).slice(0, MOST)
    if (!found.some(({ cost }) => cost < UNSURE)) found.push(...unnumberedItems(paper, steps))
    if (found.length === 0) continue
    const place = choose(paper, found, path, asked)
    // Reports also number what asks for several things in one sentence. Else the part that is meant isn't there.
    const isOther = place && steps.length < path.steps.length && !isOne(paper, place)
    return place && { own: isOther ? undefined : place, whole: outermost(place) }
  }
  // An extra question may have nothing but a name.
  const named = path.steps.length === 0 && places.find((place) => isNamed(paper, place, path.kind))
  return named ? { own: named, whole: named } : undefined
}

/** Whether a place asks one thing and has no parts. */
function isOne(paper: Paper, place: Place): boolean {
  const asks = /_{2,}|[(（][\s\u3000\uE000]*[)）]|[？?]/.test(textOf(paper, place))
  return asks && place.inner.length === 0 && !unnumbered(paper.printed, place, 1)
}

function unnumberedItems({ printed, places }: Paper, steps: readonly Step[]): Candidate[] {
  const no = steps.at(-1)!.no
  return candidates(places, steps.slice(0, -1))
    .slice(0, MOST)
    .flatMap(({ place, cost }) => {
      const item = unnumbered(printed, place, no)
      return item ? [{ place: item, cost: cost + UNSURE }] : []
    })
}

/** The place that the report means among those that fit its heading, if it can mean any. */
function choose(
  paper: Paper,
  found: readonly Candidate[],
  { steps, kind, nth }: QuestionPath,
  asked: string,
): Place | undefined {
  const fitting = found
    .map(({ place, cost }) => ({ place, cost: cost + strangeness(paper, place, kind) }))
    .filter(({ cost }) => cost < Infinity)
  if (fitting.length === 0) return undefined
  const least = Math.min(...fitting.map(({ cost }) => cost))
  const named = fitting.filter(({ cost }) => cost === least)[nth - 1]?.place
  const words = wordsOf(asked)
  if (words.size === 0) return named
  const likenessOf = (place: Place) => {
    const text = textOf(paper, place)
    const whole = textOf(paper, outermost(place))
    return Math.max(likeness(words, text), likeness(words, whole)) + likenessInSigns(asked, text) / 2
  }
  // Whoever has most of what the report says isn't left for one that puts it more alike.
  const isSaid = named && likenessInSigns(asked, textOf(paper, named)) >= HALF
  const start = isSaid ? Infinity : nth > 1 ? 2 * MUCH : MUCH
  const [best] = fitting
    .map(({ place, cost }) => ({
      place,
      cost,
      rating: likenessOf(place) + (place === named ? start : 0) - (cost - least) * 0.05,
    }))
    .sort((a, b) => b.rating - a.rating)
  const { place, cost } = best!
  const question = inContext(paper, place)
  // Reports don't tell 三 from 3.
  const isNumber = place === named || (nth === 1 && cost === least)
  const isOfKind = !kind || !/\p{Script=Han}{2}/u.test(question.titles) || !isStrange(paper, place, kind)
  // No paper has two fourth parts.
  const isOnly = steps[0]!.style === 'numeral' && fitting.length === 1 && least === 0
  return canMean(asked, question, isNumber && isOfKind, isOnly) ? place : undefined
}
