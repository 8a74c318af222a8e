import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import schoolTexts from '../../test/fixtures/schoolTexts.json'
import { MathText } from './MathText'
import { ModelText } from './ModelText'
import { renderNodeMath } from './mindmap/nodeMath'
import { readOutline } from './mindmap/readOutline'
import { toMindNodes } from './outline'
import { typesetMath } from './page/typesetMath'
import { renderLatex } from './renderLatex'
import { RichReply } from './RichReply'

afterEach(cleanup)

/** What a pupil sees: formulas as their source, lists with their marks. */
function visible(shown: Element): string {
  const box = shown.cloneNode(true) as Element
  expect(box.querySelector('.katex-error')).toBeNull()
  for (const unseen of box.querySelectorAll('template')) unseen.remove()
  for (const formula of box.querySelectorAll('.katex')) {
    formula.replaceWith(formula.querySelector('annotation')!.textContent)
  }
  for (const list of box.querySelectorAll('ul, ol')) {
    let number = Number(list.getAttribute('start') ?? 1)
    for (const item of list.children) {
      number = Number(item.getAttribute('value') ?? number)
      const mark = list.tagName === 'UL' ? '-' : `${number++}${list.className === 'round' ? ')' : '.'}`
      if (!item.querySelector('input')) item.prepend(mark)
    }
  }
  return box.textContent
}

const plain = (text: string) => text.replace(/\s+/g, '').replace(/^\*/, '-')
const FORMULA = /\$([^$]+)\$/g

const page = (text: string) => {
  const { body } = new DOMParser().parseFromString(escapeLooseSigns(`<p>${text}</p>`), 'text/html')
  typesetMath(body, renderLatex)
  return body
}
const node = (text: string) => {
  const { tree } = readOutline(`- 根\n  - 甲\n    - 乙\n      - ${text}\n      - 末`)
  const [shown, last] = toMindNodes(tree!).children![0]!.children![0]!.children!
  expect([shown!.children, last!.topic]).toEqual([undefined, '末'])
  const box = document.createElement('div')
  box.textContent = shown!.topic
  renderNodeMath(box)
  return box
}

const HAS_TAG = /<(?:br|p|b|u|!--)/

it.each(Object.entries(schoolTexts as Record<string, (string | string[])[]>))(
  '%s: replies, short texts, maps and pages show what was written',
  (_, lines) => {
    for (const line of lines) {
      const [text, seen] = Array.isArray(line) ? (line as [string, string]) : [line, line]
      const reply = visible(render(<RichReply text={text} />).container)
      expect(plain(reply), `reply: ${text}`).toBe(plain(seen))
      // Only replies and maps know Markdown.
      const sources = [text, seen, text.replace(FORMULA, '$1')].map(plain)
      const short = visible(render(<MathText text={text} />).container)
      expect(sources, `short text: ${text}`).toContain(plain(short))
      if (HAS_TAG.test(text)) continue
      const said = visible(render(<ModelText text={text} />).container)
      expect(sources, `a model's short text: ${text}`).toContain(plain(said))
      expect(sources, `page: ${text}`).toContain(plain(visible(page(text))))
      if (text.includes('\n') || !text.trim()) continue
      expect(sources, `map: ${text}`).toContain(plain(visible(node(text))))
    }
  },
)
