import { escapeLooseSigns } from '../../../common/text/looseSigns'
import { upToLastEnd } from '../../../common/text/markup'
import { KATEX_CSS, KATEX_JS, MHCHEM_JS } from '../page/katex'
import MATH_RENDER_JS from './frameMath?frame'
import PRACTICE_CSS from './practice.css?raw'
import PRACTICE_RUNTIME_JS from './runtime?frame'

export { PRACTICE_CSS }

export type PracticeSections = { flash: string; cloze: string; quiz: string }

/** Older content holds all three sections in one text. Without any of them the text is shown whole in the first tab. */
export function splitPracticeSections(text: string | null | undefined): PracticeSections {
  const whole = text ?? ''
  const complete = upToLastEnd(whole, 'section')
  const section = (id: string) => {
    const start = String.raw`<section\b(?:(?!<section\b)[^>])*\bid=["']?${id}["']?(?=[\s/>])[^>]*>`
    const found = new RegExp(String.raw`${start}([^]*?)</section\s*>`, 'i').exec(complete)
    return found?.[1]?.trim() ? found[0] : ''
  }
  const pieces = { flash: section('flashcards'), cloze: section('cloze'), quiz: section('quiz') }
  return pieces.flash || pieces.cloze || pieces.quiz ? pieces : { ...pieces, flash: whole.trim() }
}

/** The sections that the runtime can work with, out of a page of the model's own; empty when it has none. */
function sectionsOfPage(text: string): string {
  const page = new DOMParser().parseFromString(escapeLooseSigns(text), 'text/html')
  for (const own of page.querySelectorAll('script, style, link')) own.remove()
  const sections = [...page.querySelectorAll('#flashcards, #cloze, #quiz')].filter((section) =>
    section.querySelector('.fc-card, .mask, .q'),
  )
  if (!sections.length) return ''
  return [page.querySelector('.pw-title'), ...sections].map((part) => part?.outerHTML ?? '').join('\n')
}

/**
 * The whole workbench for what the model wrote. Often it puts a whole page around its section, which then has
 * nothing to press; a page that works in its own way stays as it is.
 */
export function buildPracticePage(text: string | null | undefined): string {
  const written = (text ?? '').trim()
  const isPage = /<!doctype|<(html|head|body|script)\b/i.test(written)
  const fragment = isPage ? sectionsOfPage(written) : written
  if (isPage && !fragment) return written
  return [
    '<!doctype html><html lang="zh-CN"><head><meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
    `<style>${PRACTICE_CSS}</style>`,
    `<style>${KATEX_CSS}</style>`,
    '</head><body class="pw" data-practice-doc="1">',
    fragment,
    `<script>${KATEX_JS}</script><script>${MHCHEM_JS}</script>`,
    MATH_RENDER_JS,
    PRACTICE_RUNTIME_JS,
    '</body></html>',
  ].join('\n')
}
