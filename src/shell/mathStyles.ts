import css from 'katex/dist/katex.min.css?raw'
import { FORMULA_HITS } from '../rich/formulaHits'

const fonts = import.meta.glob<string>('/node_modules/katex/dist/fonts/*.woff2', {
  query: '?url',
  import: 'default',
  eager: true,
})

/** One copy of the math style sheet for all screens, with the fonts as this page finds them. */
export function installMathStyles() {
  if (document.getElementById('katex-global-css')) return
  const style = document.createElement('style')
  style.id = 'katex-global-css'
  const placed = css.replace(/src:url\(fonts\/([\w-]+)\.woff2\)[^;}]*/g, (_, name: string) => {
    const address = fonts[`/node_modules/katex/dist/fonts/${name}.woff2`] ?? ''
    return `src:url(${new URL(address, document.baseURI).href}) format("woff2")`
  })
  style.textContent = placed + FORMULA_HITS
  document.head.append(style)
}
