/**
 * What is selected, as a pupil would write it: a typeset formula reads as its pieces, twice over, where √9 was meant.
 * Page frames run it from its source, so it reaches nothing outside itself.
 */
export function selectedText(selection: Selection): string {
  const formulaAt = (node: Node) =>
    (node instanceof Element ? node : node.parentElement)?.closest('.katex-display, .katex')

  const written = (tex: string): string => {
    const plain = tex
      .replace(/\\(?:mathrm|text|textrm)\s*\{([^{}\\]*)\}/g, '$1')
      .replace(/\\sqrt\s*(?:\{([\d.]+|[a-z])\}|(\d))/g, '√$1$2')
      .replace(/\\[dt]?frac\s*\{([\d.]+|[a-z])\}\s*\{([\d.]+|[a-z])\}/g, '$1/$2')
      .replace(/\^(?:\{([23])\}|([23]))/g, (_, group?: string, digit?: string) =>
        (group ?? digit) === '2' ? '²' : '³',
      )
      .replace(/\\pi(?![a-z])\s?/gi, 'π')
      .replace(/\\times(?![a-z])/g, '×')
      .replace(/\\approx(?![a-z])/g, '≈')
      .replace(/\\circ(?![a-z])/g, '°')
      .replace(/\^\{?°\}?/g, '°')
      .replace(/\\[ ,;]|~/g, ' ')
    return /[\\{}^_]/.test(plain) ? `$${tex}$` : plain.replace(/\s+/g, ' ').trim()
  }

  const range = selection.getRangeAt(0).cloneRange()
  const [first, last] = [formulaAt(range.startContainer), formulaAt(range.endContainer)]
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  const copy = range.cloneContents()
  const formulas = copy.querySelectorAll('.katex')
  let text = selection.toString()
  if (formulas.length > 0) {
    for (const formula of formulas) {
      const tex = formula.querySelector('annotation')?.textContent
      if (tex) formula.replaceWith(written(tex))
    }
    for (const control of copy.querySelectorAll('button, style, script')) control.remove()
    // Only text that stands in the page knows where its lines end.
    const place = document.createElement('div')
    place.style.cssText = 'position:fixed;inset:0 auto auto -9999px;width:1000px'
    place.append(copy)
    document.body.append(place)
    text = place.innerText
    place.remove()
  }
  // A triple click behind a formula begins with the comma.
  return text.trim().replace(/^[，。、；：！？,;:]\s*/, '')
}
