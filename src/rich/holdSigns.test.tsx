/*
 * Checks that formulas keep their neighbouring signs in one wrapper, in plain text, Markdown and
 * map nodes, and that a node's source can be restored.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { MarkdownBody } from './MarkdownBody'
import { MathText } from './MathText'
import { renderNodeMath, unrenderNodeMath } from './mindmap/nodeMath'

const text = '因为（$a$），$b$ 是 $c$'
/**
 * Answers the text around each formula, two elements up, with formulas shown as `x`. It works on a
 * copy, so the page stays as it was.
 */
const besides = (box: Element) =>
  [...box.querySelectorAll('.katex')].map((formula) => {
    const around = formula.parentElement!.parentElement!.cloneNode(true) as Element
    for (const one of around.querySelectorAll('.katex')) one.replaceWith('x')
    return around.textContent
  })

test('a formula keeps the signs beside it on its line, and the text its words', () => {
  for (const shown of [<MathText text={text} />, <MarkdownBody text={text} />]) {
    const { container } = render(<p>{shown}</p>)
    // Only the first formula touches signs; the others have blanks beside them, get no wrapper and
    // so yield the whole sentence.
    expect(besides(container)).toEqual(['（x），', '因为（x），x 是 x', '因为（x），x 是 x'])
  }
})

test('a number stands on the line of the formula behind it, and a map has its source again for a file', () => {
  const box = document.createElement('div')
  box.textContent = '1、$a+b$，$c$。'
  renderNodeMath(box)
  // The comma goes to the first formula, which leaves nothing before the second.
  expect(besides(box)).toEqual(['1、x，', 'x。'])
  // The formula itself may break.
  expect(box.querySelectorAll('wbr')).toHaveLength(1)
  unrenderNodeMath(box)
  expect(box.innerHTML).toBe('1、$a+b$，$c$。')
})
