/** Marks the place of the page that a lecture talks about: a section and, inside it, a heading or a line. */
import { lineCoverageScore, mentionScore, topicMatchScore } from '../matchScore'

const HEADINGS = 'h1, h2, h3, h4, h5, h6'
const TITLED = '[class*="title" i], [class*="heading" i]'
const LINES = 'p, li, dd, blockquote, td'
const CLASS_LEVEL = 6
let located: Element | undefined

const all = (selector: string) => [...document.body.querySelectorAll(selector)]
const textOf = (element: Element) => element.textContent ?? ''

/** The best of those that reach `least`, if it leads every other by `lead`; the first one on ties. */
const pick = (elements: Element[], scoreOf: (text: string) => number, least: number, lead = 0) => {
  let [best, runnerUp] = [-1, -1]
  let found: Element | undefined
  for (const element of elements) {
    const score = scoreOf(textOf(element))
    if (score > best) {
      runnerUp = best
      best = score
      found = element
    } else if (score > runnerUp) runnerUp = score
  }
  return best >= least && best - runnerUp >= lead ? found : undefined
}

const levelOf = (element: Element) => {
  if (element.matches(HEADINGS)) return Number(element.tagName[1])
  return element.matches(TITLED) ? CLASS_LEVEL : undefined
}
const drill = (section: Element, sentence: string) => {
  const parts = all(`${HEADINGS}, ${TITLED}, ${LINES}`)
  const headings: Element[] = []
  const lines: Element[] = []
  for (const element of parts.slice(parts.indexOf(section) + 1)) {
    const level = levelOf(element)
    if (level === undefined) lines.push(element)
    else if (level <= levelOf(section)!) break
    else headings.push(element)
  }
  const heading = pick(headings, (text) => mentionScore(text, sentence), 0.8, 0.1)
  if (heading) return { element: heading, level: 2 }
  // A whole section's text covers every sentence and says nothing.
  const short = lines.filter((element) => {
    const { length } = textOf(element).trim()
    return length >= 4 && length <= 300
  })
  const line = pick(short, (text) => lineCoverageScore(sentence, text), 0.55, 0.08)
  return line && { element: line, level: 3 }
}

const locate = (term: string, sentence: string) => {
  located?.classList.remove('__veskoLocate')
  located = undefined
  const matches = (text: string) => topicMatchScore(text, term)
  const section = pick(all(HEADINGS), matches, 0.65) ?? pick(all(TITLED), matches, 0.65)
  if (!section) return { n: 0, top: null, level: 0 }
  let place = { element: section, level: 1 }
  try {
    if (sentence) place = drill(section, sentence) ?? place
  } catch {
    // The section is found all the same.
  }
  located = place.element
  located.classList.add('__veskoLocate')
  return { n: 1, top: Math.round(located.getBoundingClientRect().top + scrollY), level: place.level }
}

window.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
  if (!data || typeof data !== 'object' || !('__veskoPreviewLocate' in data)) return
  const { term, sentence } = (data.__veskoPreviewLocate ?? {}) as { term?: unknown; sentence?: unknown }
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  let result: ReturnType<typeof locate> = { n: 0, top: null, level: 0 }
  try {
    result = locate(text(term), text(sentence))
  } catch {
    // Nothing located then.
  }
  parent.postMessage({ __veskoPreviewLocateRes: result }, '*')
})
