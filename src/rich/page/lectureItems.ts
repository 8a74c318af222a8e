/** Gives every labelled item of a lecture report a paragraph that the report's style can tell by its label. */
import { diagnosisInWords } from '../../../common/lecture/diagnosis'
import { DIAGNOSIS_LABEL, LECTURE_ITEM_LABELS } from '../../../common/lecture/report'
import { replaceElements } from '../../../common/text/markup'

const ANY_LABEL = [...LECTURE_ITEM_LABELS].sort((a, b) => b.length - a.length).join('|')
const OCCURRENCE = new RegExp(String.raw`(${ANY_LABEL})\s*[：:]`, 'g')
const BOUNDARY = /[\s。；;，,、）)!！?？：:]/
const WRAPPED_LABEL = new RegExp(
  String.raw`<(strong|b|span)\b[^<>]*>\s*(?:\d+\s*[.、)]\s*)?(${ANY_LABEL})\s*(?:[：:]\s*)?</\1\s*>\s*[：:]?`,
  'gi',
)
const BLANK = String.raw`\s|&nbsp;|<br\s*/?>`
/** A run of blanks is looked at from its beginning only. */
const BLANK_ENDS = new RegExp(`^(?:${BLANK})+|(?<!${BLANK})(?:${BLANK})+$`, 'gi')

type Occurrence = { label: string; from: number; to: number }

function labelsIn(markup: string): Occurrence[] {
  // Tags count as blanks, so that a label may be set off and its colon not.
  const text = markup.replace(/<[^<>]*>/g, (tag) => ' '.repeat(tag.length))
  return [...text.matchAll(OCCURRENCE)]
    .filter(({ index }) => index === 0 || BOUNDARY.test(text[index - 1]!))
    .map(({ 0: { length }, 1: label, index }) => ({ label: label!, from: index, to: index + length }))
}

function split(whole: string, _attributes: string, inner: string): string {
  if (/<(?:p|div)\b/i.test(inner) || labelsIn(inner).length < 2) return whole
  const markup = inner.replace(WRAPPED_LABEL, '$2：')
  const labels = labelsIn(markup)
  if (labels.length < 2) return whole
  const before = markup.slice(0, labels[0]!.from)
  const items = labels.map(({ label, to }, at) => {
    const body = markup.slice(to, labels[at + 1]?.from).replace(BLANK_ENDS, '')
    const text = body.replace(/^<\/(?:strong|b|span|em|i)\s*>/i, '')
    return `<p class="lec-item" data-lec-key="${label}"><span class="lec-k">${label}</span>${text}</p>`
  })
  if (before.replace(/<[^<>]*>|&nbsp;/g, '').trim()) items.unshift(`<p>${before}</p>`)
  return items.join('\n')
}

/** Models often run several items together in one paragraph. */
export function splitLectureParagraphs(markup: string): string {
  return replaceElements(replaceElements(markup, 'p', split), 'div', split)
}

export function markLectureItems(page: Document): void {
  for (const paragraph of page.body.querySelectorAll('p')) {
    if (paragraph.querySelector('.lec-k')) continue
    const mark = (label: string) => {
      paragraph.classList.add('lec-item')
      paragraph.dataset.lecKey = label
    }
    const lead = paragraph.firstElementChild
    const leadText = lead?.matches('strong, b')
      ? lead.textContent.trim().replace(/(?<!\s)\s*[：:]\s*$/, '')
      : ''
    if (lead && LECTURE_ITEM_LABELS.includes(leadText)) {
      lead.classList.add('lec-k')
      mark(leadText)
      const next = lead.nextSibling
      if (next instanceof Text) next.data = next.data.replace(/^\s*[：:]\s*/, '')
      continue
    }
    const first = paragraph.firstChild
    if (!(first instanceof Text)) continue
    const text = first.data.trimStart()
    const label = LECTURE_ITEM_LABELS.find(
      (one) => text.startsWith(one) && /[：:]/.test(text[one.length] ?? ''),
    )
    if (!label) continue
    first.data = text.slice(label.length + 1).trimStart()
    const tag = page.createElement('span')
    tag.className = 'lec-k'
    tag.textContent = label
    first.before(tag)
    mark(label)
  }
}

/** A wrong verdict that was taken back leaves its ❌ in the stored report; a pupil would read it as the result. */
export function showDoubts(page: Document): void {
  let isDoubtful = false
  for (const element of page.body.querySelectorAll<HTMLElement>('h2, p.lec-item')) {
    if (element.matches('h2')) isDoubtful = element.dataset.verdict?.toLowerCase() === 'unknown'
    else if (isDoubtful && element.dataset.lecKey === '判定' && element.textContent.includes('❌'))
      element.replaceChildren(element.querySelector('.lec-k')!, '存疑')
  }
}

/** The line that the program reads about a mistake ends its question. */
export function showDiagnoses(page: Document): void {
  for (const item of page.querySelectorAll(`[data-lec-key=${DIAGNOSIS_LABEL}]`)) {
    const [label, ...rest] = item.childNodes
    for (const node of rest) if (node instanceof Text) node.data = diagnosisInWords(node.data)
    if (item.textContent.trim() === label!.textContent) item.remove()
  }
}
