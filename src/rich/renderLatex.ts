import katex from 'katex'
import 'katex/contrib/mhchem'
import { escapeHtml } from '../../common/text/escapeHtml'
import { typeset } from '../formulas/typeset'

/** No formula of a school book comes near it; the typesetter needs seconds for what a model in a loop writes. */
const LONGEST = 4000

/** A typeset formula as HTML. One that can't be typeset shows in red; nothing in it can become a link or markup. */
export function renderLatex(tex: string, display = false): string {
  if (tex.length > LONGEST) return escapeHtml(tex)
  try {
    return typeset(katex, tex, display)
  } catch {
    return escapeHtml(tex)
  }
}
