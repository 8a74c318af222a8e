import { expect, test } from 'vitest'
import { englishToSpeech, spellEnglishNumber } from './speechEnglish'
import { flushFences, newFenceState, stripFencesStreaming } from './speechFences'
import { latexToSpeech } from './speechMath'
import { toSpeechText } from './speechText'

test.each([
  [String.raw`\frac{1}{2}`, '2 分之 1'],
  [String.raw`\sqrt[3]{8}`, '3 次根号下 8'],
  ['x^2', 'x的平方'],
  ['x^{10}', 'x的 10 次方'],
  [String.raw`90^\circ`, '90 度'],
  ['a_1', 'a下标 1'],
  ['-x', '负 x'],
  ['(-b, 3-2)', '( 负 b, 3 减 2)'],
  ['-5', '负 5'],
  [String.raw`\left( x \right)`, '( x )'],
  [String.raw`a \le b \cdots`, 'a 小于等于 b'],
  [String.raw`\frac{-b \pm \sqrt{b^2-4ac}}{2a}`, '2a 分之 负 b 正负 根号下 b的平方 减 4ac'],
  [String.raw`v=\frac{\text{路程}}{\text{时间}}`, 'v 等于 时间 分之 路程'],
  [String.raw`\frac{x^{2}}{y_{1}}`, 'y下标 1 分之 x的平方'],
  [String.raw`a\,b \quad c`, 'a b c'],
  [String.raw`\frac12`, '2 分之 1'],
  [String.raw`2\frac{1}{2}+\frac{\sqrt2}2`, '2又 2 分之 1 加 2 分之 根号下 2'],
  [String.raw`a \leqslant b \unknown c`, 'a 小于等于 b ， c'],
  [String.raw`-5+3=-2`, '负 5 加 3 等于 负 2'],
  [String.raw`\left|x-1\right|+|y|`, 'x 减 1 的绝对值 加 y 的绝对值'],
  [String.raw`a:b=3:4`, 'a 比 b 等于 3 比 4'],
  [String.raw`10^{-3}`, '10的负 3 次方'],
  [String.raw`25^{\circ}\mathrm{C}`, '25 摄氏度'],
  [String.raw`\ce{2H2 + O2 ->[点燃] 2H2O}`, '2H2 加 O2 在 点燃 的条件下生成 2H2O'],
  [String.raw`\ce{Ca^2+ + CO3^2- -> CaCO3 v}`, 'Ca 2 正 加 CO3 2 负 生成 CaCO3 沉淀'],
  ['H_2O', 'H2O'],
  [String.raw`2H_{2}+O_2 \rightarrow 2\mathrm{H}_2\mathrm{O}`, '2H2 加 O2 生成 2H2O'],
  ['Ca(OH)_2 SO_4^{2-} Na^+', 'Ca(OH)2 SO4 2 负 Na 正'],
  ['v_1 S^2 F_1', 'v下标 1 S的平方 F1'],
  [String.raw`\begin{cases}x=1\\y=2\end{cases}`, 'x 等于 1，y 等于 2'],
])('%s is read as a teacher says it', (tex, reading) => expect(latexToSpeech(tex)).toBe(reading))

test.each([
  [undefined, ''],
  ['## 第一步\n\n- **先**看图\n- 再算 $3\\times4$ 🎉', '第一步，先看图，再算 3 乘 4'],
  ['好的。\n```mm\n# 植物', '好的。，我正在画一张知识结构图，请看屏幕，'],
  ['看：\n```html\n<p>a</p>\n```\n对吗？？', '看：，我生成了一个网页预览，请看屏幕，对吗？'],
  ['<b>重点</b>见[课本](http://a.b)', '重点见课本'],
  ['若 a<b 且 c>d', '若 a 小于 b 且 c 大于 d'],
  ['$$a\n=b$$', 'a 等于 b，'],
  ['△ABC 中 ∠A=30°', '三角形 ABC 中 角 A 等于 30 度'],
  ['设 AB=5 cm', '设 AB 等于 5 cm'],
  ['> 引用\n---\n完', '引用，完'],
  ['I have 3 (red) apples', 'I have three red apples'],
  ['3＋4＝7，5−3，9*8', '3 加 4 等于 7，5 减 3，9 乘 8'],
  ['5-3=2，但第 3-5 页、2024-05-01', '5 减 3 等于 2，但第 3-5 页、2024-05-01'],
  ['3~5 分钟，-3℃～-1℃', '3到5 分钟，负 3 摄氏度 到 负 1 摄氏度'],
  ['3∶4，20㎡，20m²', '3 比 4，20 平方米，20平方米'],
  ['占50%，¥5', '占 百分之 50，5 元'],
  ['|x|=3', 'x 的绝对值 等于 3'],
  ['| 梨 | 4 元 |', '梨，4 元，'],
  ['2H₂+O₂→2H₂O，C+O₂⟶CO₂↑', '2H₂ 加 O₂ 生成 2H₂O，C 加 O₂ 生成 CO₂ 气体'],
  ['由 3\\times4=12 和 \\(x^2\\) 得', '由 3 乘 4 等于 12 和 x的平方 得'],
  ['**重点**✅：3✦4', '重点：3，4'],
  ['I have a 50% chance', 'I have a fifty percent chance'],
  ['苹果 apple 有3个苹果', '苹果 apple 有3个苹果'],
  ['一'.repeat(700), `${'一'.repeat(600)}，后面内容请看屏幕。`],
])('%j is spoken', (text, spoken) => expect(toSpeechText(text)).toBe(spoken))

test('English is read in words', () => {
  const numbers = [0, 19, 20, 42, 305, 999, 1000]
  expect(numbers.map(spellEnglishNumber)).toEqual([
    'zero',
    'nineteen',
    'twenty',
    'forty-two',
    'three hundred five',
    'nine hundred ninety-nine',
    '1000',
  ])
  expect(englishToSpeech('help sb. do sth')).toBe('help somebody do something')
  expect(englishToSpeech('3.5 of 2026, 12.')).toBe('3.5 of 2026, twelve.')
})

test.each([
  [['你好', '，再见\n```js\nlet a\n', '```\n走了'], ['你好', '，再见\n', '走了'], ''],
  [['甲``', '`js\n码\n``', '`\n乙'], ['甲``', '`js\n码\n', ''], ''],
  [['甲\n``', '`js\n码\n``', '`\n乙'], ['甲\n', '', '乙'], ''],
  [['~~~~ 长 标题', '\n~~~\n```\n~~~~\n完'], ['', '完'], ''],
  [['``'], [''], '``'],
  [['```js\n半'], [''], ''],
])('of the pieces %j only %j is read', (pieces, read, rest) => {
  const state = newFenceState()
  expect(pieces.map((piece) => stripFencesStreaming(state, piece))).toEqual(read)
  expect(flushFences(state)).toBe(rest)
})
