/** What becomes of the styles that a model gave its page. */

import { replaceClosed, replaceElements } from '../../../common/text/markup'

/** Nothing that a pupil reads is smaller. */
const MIN_FONT_PX = 15

export function clampFontSizes(text: string, floor = MIN_FONT_PX): string {
  return text.replace(
    /(font-size\s*:\s*)(\d+(?:\.\d+)?|\.\d+)(?=px)/gi,
    (whole, name: string, size: string) => (Number(size) < floor ? `${name}${floor}` : whole),
  )
}

/** What takes a share of its place would stick out by its own padding, or push its neighbour into the next row. */
export const holdShares = (css: string): string =>
  css.replace(/(?<![\w-])width\s*:\s*(?:calc\()?\d[\d.]*%/gi, 'box-sizing:border-box;$&')

export function stripBriefStyles(markup: string): string {
  return replaceClosed(replaceElements(markup, 'style', ''), '>', /<link\b[^>]*>/gi, '').replace(
    /(?<!\s)\s+style\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi,
    '',
  )
}
