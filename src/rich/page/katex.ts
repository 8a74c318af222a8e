/** The typesetter as text, for documents that must show formulas without reaching anything outside themselves. */
import mhchem from 'katex/dist/contrib/mhchem.min.js?raw'
import css from 'katex/dist/katex.min.css?raw'
import katex from 'katex/dist/katex.min.js?raw'
import { FORMULA_HITS } from '../formulaHits'

/** Both look for the window by a name that a page may use itself. */
const inWindow = (script: string) => `(self=>{${script}\n})(window)`
export const KATEX_JS = inWindow(katex)
/** Adds `\ce` to the typesetter's global object, so it must run after it. */
export const MHCHEM_JS = inWindow(mhchem)

const fonts = import.meta.glob<string>('/node_modules/katex/dist/fonts/*.woff2', {
  query: '?inline',
  import: 'default',
  eager: true,
})

export const KATEX_CSS =
  css.replace(
    /src:url\(fonts\/([\w-]+)\.woff2\)[^;}]*/g,
    (_, name: string) => `src:url(${fonts[`/node_modules/katex/dist/fonts/${name}.woff2`]}) format("woff2")`,
  ) + FORMULA_HITS
