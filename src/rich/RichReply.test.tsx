/*
 * Renders whole replies and reads the resulting DOM, then checks the text helpers behind them
 * directly: bold figures, the cutting into parts and the trimming of loose ends. The three card
 * views are replaced by buttons, so these tests cover which block goes to which card and what a
 * click hands over, not how a card draws.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { fakeBridge, type bridge } from '../bridge'
import { autoBoldFigures } from './boldFigures'
import { withoutLooseEnds } from './looseEnds'
import { markdownParts } from './markdownParts'
import { RichReply } from './RichReply'

type CardProps = {
  code: string
  onCollect?: (code: string) => void
  onFullscreen?: (...args: unknown[]) => void
}
/**
 * A click collects if the card was given `onCollect`, and otherwise asks for full screen. The code
 * 坏 throws while rendering, which sets off the error boundary around the card.
 */
const card = (kind: string) => (props: CardProps) => {
  if (props.code === '坏') throw new Error('画不出来')
  return (
    <button
      data-card={kind}
      onClick={() =>
        props.onCollect ? props.onCollect(props.code) : props.onFullscreen?.(kind, props.code, '第3题')
      }
    >
      {props.code}
    </button>
  )
}
vi.mock('./mindmap/MindMapView', () => ({ MindMapView: card('mindmap') }))
vi.mock('./page/HtmlPageCard', () => ({ HtmlPageCard: card('html') }))
vi.mock('./geometry/GeometryCard', () => ({ GeometryCard: card('geogebra') }))

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

const draw = (text: string) => render(<RichReply text={text} />).container

describe('RichReply', () => {
  it('shows finished blocks as cards that can be collected and opened', async () => {
    const addFavorite = vi.fn<typeof bridge.addFavorite>()
    // Has to come before the render, because the map card gets its `onCollect` only if the bridge
    // offers `addFavorite` at that time.
    fakeBridge({ addFavorite })
    const onFullscreen = vi.fn()
    const text = '看图：\n```markmap\n- 力\n```\n```html\n<p>页\n```\n```ggb\nA=(0,0)\n```'
    render(<RichReply text={text} onFullscreen={onFullscreen} />)
    ;(await screen.findByText('- 力')).click()
    ;(await screen.findByText('<p>页')).click()
    await screen.findByText('A=(0,0)')
    expect(addFavorite).toHaveBeenCalledWith('- 力', undefined)
    expect(onFullscreen).toHaveBeenCalledWith('html', '<p>页', '第3题')
  })

  it('says whether an unfinished card is still coming', () => {
    // The fence is never closed, so no card is drawn; `pending` alone decides between the two
    // messages.
    const text = '```markmap\n- 力'
    const { container, rerender } = render(<RichReply text={text} pending />)
    expect(container.textContent).toBe('知识结构图 · 正在生成中...')
    rerender(<RichReply text={text} />)
    expect(container.textContent).toBe('知识结构图 · 这次没生成完，可重新生成')
  })

  it('keeps what was drawn while the text grows', () => {
    const start = '第一段\n\n| 甲 | 乙 |\n|---|---|\n| 1 | 2 |\n\n第三'
    const { container, rerender } = render(<RichReply text={start} pending />)
    // Parts are keyed by their place and compared by their text, so a part that didn't change
    // keeps its very element. Only the last paragraph grows here, and its open bold mark is closed
    // for showing.
    const table = container.querySelector('table')
    rerender(<RichReply text={`${start}段，还有**重点`} pending />)
    expect(container.querySelector('table')).toBe(table)
    expect(container.querySelector('strong')!.textContent).toBe('重点')
  })

  it('shows code as it was written, whatever it holds', () => {
    // The three backticks inside don't end the block, because it was opened with four. The line
    // break expected at the end is added by `CodeBlock`.
    const code = '价格 = "$5$" # x^2\n```\n**a**'
    expect(draw(`\`\`\`\`python\n${code}\n\`\`\`\``).querySelector('pre code')!.textContent).toBe(`${code}\n`)
    expect(draw('`a_b $x$ **“c”**`').querySelector('code')!.textContent).toBe('a_b $x$ **“c”**')
  })

  it('takes no markup, no script address and no picture from the web', () => {
    // The script link keeps its words but loses its address, and the web picture becomes a link.
    // The vector picture is left with its alternative text, so two links remain.
    const hostile =
      '<img src=x onerror=alert(1)> [a](javascript:alert(1)) ![图](https://a.cn/?q=1) ![图](data:image/svg+xml;base64,PHN2Zy8+) $<img src=x>$'
    const container = draw(hostile)
    expect(container.querySelector('img')).toBeNull()
    expect(container.textContent).toContain('<img src=x onerror=alert(1)>')
    expect([...container.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
      '',
      'https://a.cn/?q=1',
    ])
    expect(draw('![题目](appimg://a.jpg)').querySelector('img')!.getAttribute('src')).toBe('appimg://a.jpg')
  })

  it('shows a block that fails as text, and all others as they are', async () => {
    // React logs an error even when a boundary catches it; this keeps the expected one out of the
    // test output.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    render(<RichReply text={'**前**\n```html\n坏\n```\n```html\n好\n```'} />)
    expect((await screen.findByText('坏')).tagName).toBe('CODE')
    expect((await screen.findByText('好')).tagName).toBe('BUTTON')
    expect(screen.getByText('前').tagName).toBe('STRONG')
    vi.restoreAllMocks()
  })

  it.each([
    ['quotes', '> ', 'blockquote'],
    ['lists', '- ', 'ul'],
  ])('nests %s as deep as anybody writes, and shows deeper ones as text', (_, mark, tag) => {
    expect(draw(`${mark.repeat(90)}甲`).querySelectorAll(tag)).toHaveLength(90)
    // The text is cut into parts before parsing, so only the deep part falls back to plain text
    // while the bold word before it is still parsed.
    const deep = `${mark.repeat(6000)}甲`
    const container = draw(`**前**\n\n${deep}`)
    expect(container.querySelector(tag)).toBeNull()
    expect(container.querySelector('strong')).not.toBeNull()
    expect(container.textContent).toContain(deep)
  })

  it('shows as text what keeps the parser and the typesetter busy', () => {
    // Ten thousand formulas, two thousand nested fractions and a long run of brackets. `PlainText`
    // trims what it shows, hence the `trim` in the comparison.
    for (const text of [
      '$a$ '.repeat(10_000),
      `$${'\\frac{'.repeat(2000)}1${'}{2}'.repeat(2000)}$`,
      ']'.repeat(40_000),
    ])
      expect(draw(text).textContent).toBe(text.trim())
  })

  it('ends an address where Chinese text begins', () => {
    const link = draw('见 https://a.cn/b?c=1，再看').querySelector('a')!
    expect(link.textContent).toBe('https://a.cn/b?c=1')
    expect([link.target, link.rel]).toEqual(['_blank', 'noreferrer noopener'])
  })

  // The number is how many formulas must be typeset; `undefined` leaves the words unchecked.
  it.each([
    ['prices', '售价 $5 和 $6', 0, '售价 $5 和 $6'],
    ['a bar inside a table', '| 式 | 值 |\n|---|---|\n| $|x|$ | 1 |', 1, undefined],
    ['a display formula in the text', '得\n$$x=1\n+2$$\n所以', 1, undefined],
    ['a quoted display formula', '> $$\n> x > 1\n> $$', 1, undefined],
  ])('reads %s', (_, text, formulas, words) => {
    const container = draw(text)
    expect(container.querySelectorAll('.katex')).toHaveLength(formulas)
    // A line break inside a display formula belongs to the formula and must not become a `br`.
    expect(container.querySelector('.katex-error, br')).toBeNull()
    if (words) expect(container.textContent).toBe(words)
    // The bars of `$|x|$` must not be read as cell borders, which would give the row more than two
    // cells.
    for (const row of container.querySelectorAll('tr')) expect(row.children).toHaveLength(2)
  })

  // Plain Markdown refuses a bold mark that stands between a letter and punctuation, as in 看**“,
  // which is common in Chinese text.
  it('sets Chinese text in bold up to its last mark', () => {
    const bold = [...draw('先看**“审题”**的方法，**注意：**单位；**正确率80%**了').querySelectorAll('strong')]
    expect(bold.map((element) => element.textContent)).toEqual(['“审题”', '注意：', '正确率80%'])
  })
})

// A number is taken together with its unit, and with the key word if that touches it. The last row
// must come back unchanged: formulas, code, existing bold, tags and addresses are left alone.
it.each([
  ['共 5 道题', '共 **5 道**题'],
  ['正确率 80%，用了 25 分钟', '**正确率** **80%**，用了 **25 分钟**'],
  ['正确率80%', '**正确率80%**'],
  ['还剩 12，共3.5小时', '还剩 **12**，共**3.5小时**'],
  ['$5分$ `6题` **薄弱** <b 7="7题"> https://a.cn/8题', '$5分$ `6题` **薄弱** <b 7="7题"> https://a.cn/8题'],
])('autoBoldFigures reads %s', (text, bold) => expect(autoBoldFigures(text)).toBe(bold))

// The number is the count of parts. A short list stays whole despite its gaps, while one of about
// 3,300 characters is cut.
it.each<[string, string, number]>([
  ['paragraphs', '甲\n乙\n\n丙\n\n# 丁', 3],
  ['a list with gaps', '甲\n\n1. 乙\n\n   丙\n\n2. 丁', 2],
  [
    'a very long list',
    Array.from({ length: 60 }, (_, i) => `${i + 1}. ${'很长的一项'.repeat(10)}`).join('\n\n'),
    3,
  ],
  ['a formula with gaps', '$$\na\n\nb\n$$\n\n丙', 2],
  ['code with gaps', '```\na\n\nb\n```\n\n丙', 2],
])('markdownParts cuts %s', (_, text, parts) => {
  expect(markdownParts(text)).toHaveLength(parts)
  // Joined again, the parts must give the text back to the last character, blank lines included.
  expect(markdownParts(text).join('')).toBe(text)
})

// An open formula is cut off, an open bold mark is closed, and a mark with nothing after it is
// dropped. A lone dollar sign before a price stays, as it opens no formula.
it.each([
  ['设 $\\frac{1}', '设 '],
  ['设 $x$ 为', '设 $x$ 为'],
  ['售价 $5 元', '售价 $5 元'],
  ['He spent $4 on a pen', 'He spent $4 on a pen'],
  ['共 $12 ÷ (1 - ', '共 '],
  ['得 \\frac{1}{2', '得 '],
  ['得 \\frac{1}{2}，', '得 \\frac{1}{2}，'],
  ['甲\n\n$$\nx=1', '甲\n\n'],
  ['这是**重', '这是**重**'],
  ['这是**', '这是'],
  ['这是**重*', '这是**重**'],
  ['**甲** 乙', '**甲** 乙'],
  ['甲\n\n---', '甲\n\n'],
  ['甲\n12.', '甲\n'],
])('withoutLooseEnds shows %j as it will look', (text, shown) => expect(withoutLooseEnds(text)).toBe(shown))

// Replays a reply one character at a time into the same container, as it would arrive, so each
// possible breaking point inside a formula, list or bold word is met once.
it('a growing reply never shows a broken formula or a loose mark', () => {
  const text = String.raw`设**“底面”**直径 $d=2\times 3$，则 frac{1}{2}d=3。

1. 勾股定理 \(c^2\)：
   $$l=\sqrt{d^2+h^2}$$
2. 结果是 \frac{\sqrt{2}}{2}，\[x=\frac{-b}{2a}\] 记得写**单位**。

由 \begin{cases}x+y=3\\[4pt]
x-y=1\end{cases} 得 x=2。`
  const { container, rerender } = render(<RichReply text="" pending />)
  for (let length = 1; length < text.length; length++) {
    rerender(<RichReply text={text.slice(0, length)} pending />)
    // The hidden MathML of a formula also carries its TeX source, whose backslashes would look
    // like loose marks, so it is taken out before the check.
    const words = [...container.querySelectorAll('.katex-mathml')].reduce(
      (shown, formula) => shown.replace(formula.textContent, ''),
      container.textContent,
    )
    // The second argument is the failure message: it shows the beginning of the text at which the
    // check broke.
    expect(words, text.slice(0, length)).not.toMatch(/[*\\$]/)
    expect(container.querySelector('.katex-error'), text.slice(0, length)).toBeNull()
  }
})
