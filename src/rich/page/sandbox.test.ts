/*
 * Checks the finished preview and print documents rather than the steps that make them. Most cases
 * build a page from a scrap of markup, parse it again and look at the resulting elements, so they
 * also notice markup that a parser would read differently. The print cases mostly send the built
 * preview on through the print step, as formulas are typeset there without scripts. The parser
 * runs no scripts, so what a script would do in the frame isn't seen here.
 */
import { expect, it, vi } from 'vitest'
import { SAMPLE_REPLIES } from '../../../main/prompts/samples'
import { buildPracticePage } from '../practice/document'
import ERR_SCRIPT from './frame/errors?frame'
import { KATEX_JS, MHCHEM_JS } from './katex'
import { clampFontSizes } from './modelStyles'
import { printDocument } from './printDocument'
import { buildPreviewDoc, PAGE_CSP } from './sandbox'

// Tests have no styles.
vi.mock('./styles/plain.css?raw', () => ({ default: '/* plain */' }))
// The word inside each mocked comment is a marker: the test of added looks reads it back from the
// head to tell which sheet was put in.
vi.mock('./styles/table.css?raw', () => ({ default: '/* table */' }))

const read = (html: string) => new DOMParser().parseFromString(html, 'text/html')
const built = (html: string) => read(buildPreviewDoc(html))
/**
 * The match is greedy and runs to the last closing fence of the reply. An unknown id, or a reply
 * without such a block, throws here.
 */
const sample = (id: string) => /```html\n([^]*)\n```/.exec(SAMPLE_REPLIES[id]!)![1]!

// Only sizes in px below 15 are raised. The spelling of the property and the unit is kept, and
// other units, keywords and properties come back unchanged.
it.each([
  ['font-size:12px', 'font-size:15px'],
  ['FONT-SIZE : .5PX', 'FONT-SIZE : 15PX'],
  ['font-size:14.9px;', 'font-size:15px;'],
  ...['font-size:15px', 'font-size:0.9em', 'font-size:11pt', 'font-size:small', 'width:3px', ''].map(
    (same) => [same, same],
  ),
])('%s becomes %s', (style, result) => expect(clampFontSizes(style!)).toBe(result))

it('keeps the page of a model, and drops what could lead outside or upset the frame', () => {
  const page = built(`<html><head><title>标题</title><base href="https://a.b"><link rel="stylesheet" href="x">
    <script src="https://a.b/c.js"></script><script>check = 1</script><style>p{font-size:12px}</style></head>
    <body class="mine" data-practice-doc="1" onload="x()"><svg><style>.a{fill:red}</style></svg><template shadowrootmode="closed"><iframe></iframe></template>
    <p style="font-size:13px">$&amp; 正文</p><script>ran()</script></body></html>`)
  expect(page.querySelector('meta[http-equiv]')?.getAttribute('content')).toBe(PAGE_CSP)
  expect(page.querySelectorAll('link, base, title, template')).toHaveLength(0)
  // Styles from the head and from inside the drawing end up together, in the order in which they
  // stood.
  expect(page.head.textContent).toContain('p{font-size:15px}\n.a{fill:red}')
  expect(page.body.getAttributeNames()).toEqual(['data-practice-doc', 'onload'])
  // The text holds a dollar sign followed by an ampersand, which a replacement string would take
  // for the whole match. It must come through literally.
  expect(page.querySelector('p')?.outerHTML).toBe('<p style="font-size:15px">$&amp; 正文</p>')
  const [first, head, , own] = page.body.querySelectorAll('script')
  // The error script has to stand before the page's own scripts, or their first failures would go
  // unreported.
  expect(first?.outerHTML).toBe(ERR_SCRIPT)
  // The script with an outside source is gone, and the inline one from the head now runs at the
  // top of the body, still ahead of the content.
  expect([head?.textContent, head?.nextElementSibling?.tagName]).toEqual(['check = 1', 'svg'])
  expect(own?.textContent).toBe(KATEX_JS)
  expect(page.body.innerHTML).toContain('<script>ran()</script>')
})

it('keeps what the styles and scripts of a page go by', () => {
  const page = built(`<html class="dark" lang="zh"><template id="card"><b></b></template>
    <style media="print">.answer{color:red}</style><style>.box{max-width:100%;width: 100%!important}.half{width:calc(50% - 8px)}</style>
    <body data-theme='"night"' style="font-size:12px;color:#fff"><p>文</p>`)
  expect(page.documentElement.outerHTML).toMatch(/^<html class="dark" lang="zh">/)
  // The value contains double quotes itself, so writing the body tag anew must not let them end
  // the attribute.
  expect({ ...page.body.dataset }).toEqual({ theme: '"night"' })
  expect(page.body.getAttribute('style')).toBe('font-size:15px;color:#fff')
  expect(page.body.querySelector('#card')).not.toBeNull()
  // A media attribute has to become a block of its own once the styles are merged, or the print
  // rule would colour the answers on screen. Shares in width get border-box, also within calc,
  // while max-width is left alone.
  expect(page.head.textContent).toContain(
    '@media print{.answer{color:red}}\n.box{max-width:100%;box-sizing:border-box;width: 100%!important}.half{box-sizing:border-box;width:calc(50% - 8px)}',
  )
})

it('writes every script whole: none holds what would end it, nor more than it needs', () => {
  // A closing script tag would end the element early, and an opening comment sign can make the
  // parser pass over the real end.
  for (const text of [KATEX_JS, MHCHEM_JS]) expect(text).not.toMatch(/<\/script|<!--/i)
  const scripts = Object.values(
    import.meta.glob<string>(['./frame/*.ts', '../practice/{frameMath,runtime}.ts'], {
      query: '?frame',
      import: 'default',
      eager: true,
    }),
  )
  // Two matches are the element's own opening and closing tags; a third would come from the code
  // inside.
  for (const element of scripts) expect(element.match(/<\/?script|<!--/gi)).toHaveLength(2)
  // An import too many makes every page larger without a word: look at what the last one brought along.
  expect(scripts.join('').length).toBeLessThan(44_000)
})

it('shows a wrong verdict that was taken back as a doubt', () => {
  const question = (verdict: string) =>
    `<h2 data-verdict="${verdict}">题</h2><p><strong>判定</strong>：❌ 错误</p><p>请复核。</p>`
  // The second question shows that the doubt ends at the next heading: its verdict is bad, so its
  // cross stays.
  const page = built(question('unknown') + question('bad'))
  const items = [...page.querySelectorAll('.lec-item')].map((item) => item.textContent)
  expect(items).toEqual(['判定存疑', '判定❌ 错误'])
})

/**
 * Puts a heading with a verdict first, so that the page is read as a lecture report, and returns
 * label and text of each paragraph and box. The label is null where none was given, and a box's
 * text includes that of paragraphs inside it.
 */
const labelled = (html: string) =>
  [...built(`<h2 data-no="1" data-verdict="ok">第 1 题</h2>${html}`).querySelectorAll('p, div')].map(
    (item) => [item.getAttribute('data-lec-key'), item.textContent],
  )

it('says what a mistake was about in words, and nothing of what isn’t known', () => {
  // The bars come in full and half width, yet those around x belong to a formula and must not
  // split the line. Likewise the equals sign in a=b is part of the value. The third line knows
  // nothing, so its whole paragraph goes and two results remain from three lines.
  const lines = [
    '知识点=通分；分数加法 ｜ 组合=无 ｜ 错步=｜错因=把 a=b 看反<br>加油！',
    '知识点=$|x|$ 的意义 | 组合=无 | 错步=去绝对值 | 错因=暂未细分到具体错因',
    '知识点=暂未细分到具体知识点｜组合=｜错步=｜错因=',
  ]
  expect(labelled(lines.map((line) => `<p>知识点诊断：${line}</p>`).join(''))).toEqual([
    ['知识点诊断', '知识点诊断知识点：通分、分数加法；错因：把 a=b 看反加油！'],
    ['知识点诊断', '知识点诊断知识点：$|x|$ 的意义；错步：去绝对值'],
  ])
})

// A label counts only at the start or after a blank or punctuation, which is why 平行线的判定 is left as
// running text. A box that holds a paragraph isn't split, so only the inner paragraph gets a
// label.
it.each([
  [
    'several items in one paragraph',
    '<p>先看题。解题思路：用勾股定理。<br>正确答案： 5 cm<br></p>',
    [
      [null, '先看题。'],
      ['解题思路', '解题思路用勾股定理。'],
      ['正确答案', '正确答案5 cm'],
    ],
  ],
  [
    'numbered bold labels',
    '<div><strong>3. 错在哪儿：</strong>少了一步；<b>判定</b>：错</div>',
    [
      ['错在哪儿', '错在哪儿少了一步；'],
      ['判定', '判定错'],
    ],
  ],
  ['one bold label', '<p><strong>正确答案</strong>：5 cm</p>', [['正确答案', '正确答案5 cm']]],
  ['one plain label', '<p> 判定: 对</p>', [['判定', '判定对']]],
  [
    'a label in running text',
    '<p>平行线的判定：看角。它的判定：看边。</p>',
    [[null, '平行线的判定：看角。它的判定：看边。']],
  ],
  [
    'a nested paragraph',
    '<div>判定：对；<p>正确答案：5</p></div>',
    [
      [null, '判定：对；正确答案5'],
      ['正确答案', '正确答案5'],
    ],
  ],
])('reads the items of a lecture report: %s', (_name, html, items) => expect(labelled(html)).toEqual(items))

it('gives each kind of page its own look', () => {
  const marks = (html: string) => built(html).body.getAttributeNames()
  const title = '<div class="kb-title" data-kb-brief-src="1">清单</div>'
  expect(marks('<p>普通</p>')).toEqual([])
  expect(marks(sample('assignment.lecturePage'))).toEqual(['data-lecture'])
  expect(marks(buildPracticePage(sample('assignment.practiceQuiz')))).toEqual(['data-practice-doc'])
  expect(marks(`${title}<h2 data-verdict = "ok">题</h2>`)).toEqual(['data-lecture', 'data-kb-brief'])
  expect(marks('<body class="x" style="padding:0"><h3>📖 第 2 页 · <b>作文评价</b></h3>')).toEqual([
    'data-check',
  ])
  // A body that already carries the brief mark keeps its class, unlike the one before, and isn't
  // marked a second time.
  expect(marks(`<body class="x" data-kb-brief="1">${title}</body>`)).toEqual(['class', 'data-kb-brief'])
  // In a brief the model's styles go entirely, both the style element and the attribute in single
  // quotes.
  const brief = built(`<style>p{color:red}</style>${title}<p style='color:red'>文</p>`)
  expect(brief.body.innerHTML).toContain('<div class="kb-title">清单</div><p>文</p>')
  expect(brief.head.textContent).not.toContain('color:red')
})

// A bare reset doesn't count as a look of its own. A table with collapsed borders but no drawn
// line still gets the table sheet, whereas one solid bottom border on its cells is enough to add
// nothing.
it.each([
  ['<p>普通</p>', 'plain'],
  ['<style>*{margin:0;padding:0}</style><h2>第1页：抄写检查</h2>', 'plain'],
  ['<style>*{margin:0}</style><h2>第 1 页 · 小兔出门</h2>', 'table'],
  [
    '<style>table{border-collapse:collapse;width:100%}td{padding:4px}.a{border:0}</style><table></table>',
    'table',
  ],
  ['<style>.a td,.b{color:red;border-bottom:1px solid}</style><table></table>', undefined],
])('adds to a page what it lacks of a look: %s', (html, look) => {
  // Gives undefined when neither marker is in the head.
  expect(/(?<=\/\* )\w+/.exec(built(html).head.textContent)?.[0]).toBe(look)
})

it('prints what a box scrolls, whole', () => {
  const page = read(
    printDocument(
      `<style>.plan{max-height:200px;overflow-y:auto;color:red}</style>
      <div class="plan" style="overflow: hidden scroll; height: 3em">周一到周五</div>`,
    ),
  )
  const whole =
    'overflow:visible!important;height:auto!important;max-height:none!important;flex-wrap:wrap!important'
  // The old max-height may stay in front, because the important declaration after it wins; the
  // same holds for the height left in the attribute below.
  expect(page.querySelector('style')?.textContent).toBe(`.plan{max-height:200px;${whole};color:red}`)
  expect(page.querySelector('div')?.getAttribute('style')).toBe(`${whole}; height: 3em`)
})

it('prints typeset formulas, since no script runs on paper', () => {
  const page = read(
    printDocument(buildPreviewDoc('<p>$\\frac12$ 和 $\\ce{H2O}$，一本 $5，两本 $10</p><p>$$x^2$$</p>')),
  )
  expect(page.querySelectorAll('script')).toHaveLength(0)
  // Two inline formulas and one display formula; the prices in between are no formula although
  // they too stand between dollar signs.
  expect(page.querySelectorAll('.mt-math .katex')).toHaveLength(3)
  expect(page.querySelectorAll('.katex-error')).toHaveLength(0)
  expect(page.querySelectorAll('.mt-math-display')).toHaveLength(1)
  expect(page.querySelector('p')?.textContent).toContain('，一本 $5，两本 $10')
})

it('typesets display formulas, also with blanks inside their signs', () => {
  // Four formulas, the last two back to back: of the three dollar signs in a row, two close the
  // display formula and one opens the next.
  const text = '$$ a^2 + b^2 = c^2 $$，$$\n3 \\times 4 = 12\n$$，$$y=2$$$z$，一本 $5，两本 $10'
  const page = read(printDocument(buildPreviewDoc(`<p>${text}</p>`)))
  expect(page.querySelectorAll('.katex')).toHaveLength(4)
  expect(page.querySelector('p')?.textContent).toContain('，一本 $5，两本 $10')
})

it('keeps a text with formulas in one piece, and writes them in plain signs where nothing else can stand', () => {
  const page = read(
    printDocument(
      buildPreviewDoc(
        '<div style="display:flex">求 $x$ 的值</div><svg><text>$a=3$</text></svg><select><option>$\\frac{1}{2}$</option></select>',
      ),
    ),
  )
  // In a flex box every run of text and every element becomes an item of its own, so the sentence
  // would fall apart into columns unless one element holds it all.
  expect(page.querySelector('div')?.childNodes).toHaveLength(1)
  const [text, option] = [page.querySelector('text')!, page.querySelector('option')!]
  // Inside a drawing the new element must belong to the SVG namespace, or it wouldn't be drawn.
  expect([text.textContent, text.firstElementChild?.namespaceURI]).toEqual(['a=3', text.namespaceURI])
  // An option shows plain text only. Its value would follow the changed text, so the original is
  // kept for scripts that compare it.
  expect([option.text, option.value]).toEqual(['1/2', '$\\frac{1}{2}$'])
})
