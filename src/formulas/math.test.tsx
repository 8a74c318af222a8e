/*
 * Checks how formulas are found in running text and how they are then typeset. A table gives a
 * text and what autoWrapLatex has to make of it, and splitMath is tried on wrapped text, since it
 * cuts along the dollar signs that wrapping puts in. The renderLatex tests parse the returned HTML
 * in a detached element and ask for elements, so they depend on structure more than on exact
 * markup. MathText comes last, as the whole path from a plain sentence to formulas on screen.
 */
import { render } from '@testing-library/react'
import { describe, expect, it } from 'vitest'
import { autoWrapLatex, splitMath } from './math'
import { MathText } from '../rich/MathText'
import { renderLatex } from '../rich/renderLatex'

/**
 * Rows whose two texts are equal have to come through untouched. For '因为 x^2+1=5 所以' the hint is
 * '^2' at place 4; from there the formula reaches left to 3 and right to 10, where blanks stop it,
 * so 'x^2+1=5' gets the signs.
 */
const cases: [name: string, text: string, wrapped: string][] = [
  ['prices', '售价 $5 和 $6', '售价 $5 和 $6'],
  ['an escaped price', '售价 \\$5 元', '售价 \\$5 元'],
  ['a bare fraction in a sentence', '先求frac{1}{2}的倒数', '先求$\\frac{1}{2}$的倒数'],
  ['a command with a backslash', '面积是\\frac{1}{2}ah。', '面积是$\\frac{1}{2}ah$。'],
  ['a power', '因为 x^2+1=5 所以', '因为 $x^2+1=5$ 所以'],
  ['Chinese inside braces', '\\text{路程}=v_{平均}t', '$\\text{路程}=v_{平均}t$'],
  ['a path', '打开 D:\\work\\text{a}', '打开 D:\\work\\text{a}'],
  ['a name of a program', '变量 snake_case 和 _强调_', '变量 snake_case 和 _强调_'],
  ['words with letters to be filled in', 'm_th_r 和 d__g', 'm_th_r 和 d__g'],
  ['short ones beside their meaning', '1. c_t 猫 2.p_n 钢笔', '1. c_t 猫 2.p_n 钢笔'],
  [
    'letters below others',
    '数列 b_n、速度 v_t 和质量 m_b、m_c',
    '数列 $b_n$、速度 $v_t$ 和质量 $m_b$、$m_c$',
  ],
  ['such a word beside another one', 'I have t_o apples. 我有', 'I have t_o apples. 我有'],
  ['a web address', '见 https://a.cn/x_1', '见 https://a.cn/x_1'],
  ['inline code', '写 `x^2` 即可', '写 `x^2` 即可'],
  ['fenced code', '```\nx^2\n```\ny^2', '```\nx^2\n```\n$y^2$'],
  ['code in a longer fence', '````\n```\nx^2\n````', '````\n```\nx^2\n````'],
  ['code between tildes', '~~~\nx^2\n~~~\ny^2', '~~~\nx^2\n~~~\n$y^2$'],
  ['code still being written', '```\nx^2', '```\nx^2'],
  ['existing formulas', '$x^2$ 与 $$y^2\n+1$$', '$x^2$ 与 $$y^2\n+1$$'],
  ['round delimiters', '\\(x^2\\) 与 \\( y \\)', '$x^2$ 与 $y$'],
  ['square delimiters', '\\[x^2\n+1\\]', '$$x^2\n+1$$'],
  [
    'equations without signs',
    '解 \\begin{cases}x+y=3\\\\\nx-y=1\\end{cases} 得',
    '解 $$\\begin{cases}x+y=3\\\\\nx-y=1\\end{cases}$$ 得',
  ],
  [
    'equations in a large bracket',
    '设f(x)=\\left\\{\\begin{array}{l}a\\\\b\\end{array}\\right.，则',
    '设$$f(x)=\\left\\{\\begin{array}{l}a\\\\b\\end{array}\\right.$$，则',
  ],
  [
    'lines between single signs',
    '$\\begin{aligned}a\nb\\end{aligned}$',
    '$$\\begin{aligned}a\nb\\end{aligned}$$',
  ],
  ['equations still being written', '解 \\begin{cases}x+y=3\\\\', '解 \\begin{cases}x+y=3\\\\'],
  ['code inside a formula', '\\[a `b` c\\]', '$$a `b` c$$'],
  ['an open brace', '集合 \\frac{1 没写完', '集合 $\\frac${1 没写完'],
  ['unbalanced brackets', '(x^2', '(x^2'],
]

describe('autoWrapLatex', () => {
  it.each(cases)('reads %s', (_, text, wrapped) => {
    expect(autoWrapLatex(text)).toBe(wrapped)
    // Wrapping has to be repeatable: formulas already between dollar signs are set aside before
    // hints are looked for, so a second pass adds no more signs.
    expect(autoWrapLatex(wrapped), 'a second time').toBe(wrapped)
  })

  // A closing sign with a digit right behind it doesn't count as the end of a formula, so '$n$2 班'
  // would be one plain segment. autoWrapLatex puts an invisible word joiner before the 2, which
  // gives a formula and then text.
  it('keeps a formula that a digit follows', () => {
    expect(splitMath(autoWrapLatex('\\(n\\)2 班')).map(({ math }) => math)).toEqual([true, false])
  })

  // 180,000 characters with 60,000 hints, all in one formula. Walking outwards from each hint
  // would take far too long; the ends are looked up in tables filled in one pass each, and the
  // equal spans merge into one.
  it('gets through a long run of joined names', () => {
    const text = 'a_1'.repeat(60_000)
    expect(autoWrapLatex(text)).toBe(`$${text}$`)
  })
})

it('splitMath tells display formulas from inline ones and keeps every other character', () => {
  expect(splitMath('设 $x$，则 $$y=1$$。')).toEqual([
    { math: false, text: '设 ', display: false },
    { math: true, text: 'x', display: false },
    { math: false, text: '，则 ', display: false },
    { math: true, text: 'y=1', display: true },
    { math: false, text: '。', display: false },
  ])
  // No segment is pushed for empty text, so the fallback returns one plain segment and the result
  // is never an empty list.
  expect(splitMath('')).toEqual([{ math: false, text: '', display: false }])
})

describe('renderLatex', () => {
  // '#cc0000' is the error colour given to KaTeX. '\\ce' comes from its mhchem extension, so the
  // first line would turn red without it; '\\frac{1}' lacks its second argument.
  it('typesets chemistry, and shows what it cannot typeset in red', () => {
    expect(renderLatex('\\ce{2H2 + O2 -> 2H2O}')).not.toContain('#cc0000')
    expect(renderLatex('\\frac{1}')).toContain('#cc0000')
  })

  // Each row names the MathML element that holds the raised or lowered part: 'mn' for a lone
  // number, 'mrow' for several signs. In '\\log_28' only the 2 goes down, as the base of the
  // logarithm of 8, while '2^10' raises both digits.
  it.each([
    ['2^10', 'mn', '10'],
    ['10^-3', 'mrow', '−3'],
    ['Fe^3+ + e', 'mrow', '3+'],
    ['x^2+____', 'mn', '2'],
    ['\\log_28', 'mn', '2'],
    ['U_AB', 'mrow', 'AB'],
    ['a^(m+n)', 'mrow', '(m+n)'],
  ])('raises and lowers as much of %s as was meant', (tex, tag, moved) => {
    const box = document.createElement('div')
    box.innerHTML = renderLatex(tex)
    // The script is the last child of msup or msub, behind its base. Without a match the optional
    // chaining gives undefined, so the comparison fails instead of throwing.
    expect(box.querySelector(`:is(msup, msub) > ${tag}:last-child`)?.textContent).toBe(moved)
  })

  it('lets no formula bring links or markup', () => {
    const box = document.createElement('div')
    box.innerHTML = renderLatex(
      '\\href{javascript:alert(1)}{x}\\htmlClass{a}{b} <img src=x onerror=alert(1)>',
    )
    // Only real elements count here; the same characters shown as text are allowed.
    expect(box.querySelector('a, img')).toBeNull()
    // An unclosed brace can't be parsed, so this looks at the output for a failed formula as well.
    box.innerHTML = renderLatex('\\frac{<img src=x>')
    expect(box.querySelector('img')).toBeNull()
  })
})

it('MathText shows formulas between its words', () => {
  const { container } = render(<MathText text="已知 x^2=4，求 x" />)
  expect(container.querySelectorAll('.katex')).toHaveLength(1)
  // The middle is left open because KaTeX's text content repeats the formula, once in MathML and
  // once in the visible part. The anchors hold the words around it in place.
  expect(container.textContent).toMatch(/^已知 .*，求 x$/)
})
