import { expect, it, test } from 'vitest'
import {
  countQuestions,
  extractQuestionStem,
  parseQuestionNumber,
  stripQuestionNumber,
  wholeQuestion,
  wrongItemStem,
} from './question'

/** As pages are transcribed: broken lines, decimals in front, and numbers that begin anew in each part. */
const PAPERS = {
  decimals: `【第 1 页】
五年级数学（上）第一单元测试卷
一、填空题。（每空 1 分）
1. 3.6×0.25 的积有（ ）位小数。[学生手写] (1) 3
2. 两个因数的积是
3.5，一个因数扩大 10 倍，积是（ ）。
[学生手写] 350
二、判断题。
1. 小数乘法的意义与整数乘法的意义完全相同。（ ）
2. 0.7×0.7=4.9。（ ）
三、1. 直接写出得数。
2.4+1.6=    0.5×0.6=
3. 用竖式计算。
（1）2.05×3.6    （2）9.12÷3.8`,
  ratios: `1. 求比值。
3:5=
12：18=
2、25×4 的积是几？
3、甲乙两数的比是 3:4，甲数是 12，乙数是多少？`,
  numerals: `三年级数学周末小练习
一、脱式计算
25×4+36
二、小明有 48 张邮票，比小红多 12 张，两人一共有多少张？
[学生手写] 48+12=60
三、一个长方形花坛长 8 米，宽 5 米，绕花坛走一圈是多少米？`,
  english: `I. 单项选择（20分）
(  ) 1. —____ do you go to school? —By bike.
( B ) 2. We go to school ____ foot.
A. by  B. on
II. 完形填空
Tom is a boy. He 1 to school every day.
1. A. go B. goes`,
  sums: '1. 3+4=  2. 9-5=  3. 8+6=\n4. 15-7= 5. 6+7=',
} as const

test.each<[paper: keyof typeof PAPERS, label: string, asked: string, stem: string]>([
  [
    'decimals',
    '第2题',
    '积是 3.5，一个因数扩大 10 倍，积变成多少',
    '两个因数的积是 3.5，一个因数扩大 10 倍，积是（ ）。',
  ],
  // The report knows one 第2题 only, and means the one of the second part.
  ['decimals', '第2题', '判断 0.7×0.7 是不是等于 4.9', '0.7×0.7=4.9。（ ）'],
  ['decimals', '第2题（第 2 个）', '', '0.7×0.7=4.9。（ ）'],
  ['decimals', '第3题(2)', '', '9.12÷3.8'],
  ['decimals', '第3题(2)', '用竖式算 9.12 除以 3.8', '9.12÷3.8'],
  // Its page was never read, or has another question under that number.
  ['decimals', '第8题', '小华买 3 支铅笔要多少钱', '小华买 3 支铅笔要多少钱'],
  ['decimals', '第1题', '小华买 3 支铅笔要多少钱', '小华买 3 支铅笔要多少钱'],
  ['decimals', '第2题', '〔看不清〕', '两个因数的积是 3.5，一个因数扩大 10 倍，积是（ ）。'],
  ['ratios', '第3题', '', '甲乙两数的比是 3:4，甲数是 12，乙数是多少？'],
  ['ratios', '第1题', '求 3:5 和 12:18 的比值', '求比值。 3:5= 12：18='],
  ['ratios', '第2题', '', '25×4 的积是几？'],
  ['numerals', '第2题', '', '小明有 48 张邮票，比小红多 12 张，两人一共有多少张？'],
  ['numerals', '第三题', '绕长方形花坛一圈多长', '一个长方形花坛长 8 米，宽 5 米，绕花坛走一圈是多少米？'],
  ['english', '第2题', '选出表示步行的介词', 'We go to school ____ foot. A. by B. on'],
  ['english', '第1题（第 2 个）', '选出 He 后面 go 的正确形式', 'A. go B. goes'],
  ['sums', '第3题', '', '8+6='],
  ['sums', '第5题', '6 加 7 是几', '6+7='],
])('in the paper of %s, %s that asks "%s" is "%s"', (paper, question, asked, stem) => {
  const item = { question, questionText: `${question}（5 分）`, asked }
  expect(wrongItemStem(item, PAPERS[paper])).toBe(stem)
  // What explains it gets the same question, with more of what stands around it.
  const bare = (text: string) => text.replace(/\s/g, '')
  expect(bare(wholeQuestion(PAPERS[paper], item, stem))).toContain(bare(stem))
})

test.each([
  ['1. 解方程\n2. 求 x\n（1）x+3=5\n（2）x-1=2', 2],
  [PAPERS.english, 3],
  ['锄禾日当午，汗滴禾下土。', 0],
])('in %j there are %i questions', (content, count) => expect(countQuestions(content)).toBe(count))

test('a message of the class above the photographed pages is no part of their questions', () => {
  const content = `今天的作业：
数学：1.口算练习第12页 2.订正周三的小测
语文：1.《燕子》课后练习 2.背诵《静夜思》，家长签字

【第 1 页】
三年级数学 口算练习第12页
1. 24×2=
2. 37×3=`
  const item = { question: '第2题', questionText: '第2题', asked: '' }
  expect(wrongItemStem(item, content)).toBe('37×3=')
  expect(wholeQuestion(content, item, '37×3=')).toBe('37×3=')
})

test('what was typed tells what to do, and the report what the photo of it shows', () => {
  const asked = '写出两个钟面上的时刻：一个时针指着 3、分针指着 12，一个时针在 7 和 8 之间、分针指着 6'
  const clocks = { question: '第1题', questionText: '第1题', asked }
  const ofTyped = (content: string) => {
    const stem = wrongItemStem(clocks, content)
    return [stem, wholeQuestion(content, clocks, stem)]
  }
  expect(ofTyped('1. 看钟面写时刻\n2. 口算')).toEqual([
    '看钟面写时刻',
    `看钟面写时刻\n照片上看到的，检查报告里写的是：${asked}`,
  ])
  // The numbers of a list of homework are those of pages.
  for (const task of ['数学练习册第12页', '课时练P3～7', '抄写第7课生字3遍'])
    expect(ofTyped(`今天的作业：\n1.${task}\n2.预习周长`)).toEqual([asked, asked])
})

test('a heading that only names the item of the report is no question', () => {
  const item = { question: '第1题(1)', questionText: '第1题(1)：这道题在问什么', asked: '求 2 的平方' }
  expect(wrongItemStem(item, '')).toBe('求 2 的平方')
})

test('the word that a question is about stays underlined, also where the text is cut', () => {
  const item = { question: '第2题', questionText: '第2题', asked: '写出「立刻」的近义词：妈妈立刻赶到学校' }
  const stem = (text: string) => wrongItemStem(item, `1. 略\n2. ${text}\n3. 略`)
  expect(stem('妈妈<u>立刻</u>赶到学校。')).toBe('妈妈<u>立刻</u>赶到学校。')
  for (const before of [115, 117, 118, 121])
    expect(stem(`${'妈'.repeat(before)}<u>立刻</u>赶到学校。`)).toMatch(/^妈+(?:<u>立?刻?<\/u>)?…$/)
})

test('a long question is cut by what is seen of it, and never within a formula', () => {
  const fraction = String.raw`$\frac{\sqrt{12}}{\overline{AB}}$`
  const stem = (text: string) => wrongItemStem({ question: '第3题', questionText: text }, '')
  const many = `已知 ${fraction.repeat(6)}，求阴影部分的面积。`
  expect(stem(many)).toBe(many)
  expect(stem(`3. ${'已'.repeat(130)}`)).toBe(`3. ${'已'.repeat(130)}`.slice(3))
  const content = (text: string) =>
    wrongItemStem({ question: '第3题', questionText: '第3题' }, `3. ${text}\n4. 下一题`)
  expect(content(many)).toBe(many)
  expect(content(`${'已'.repeat(118)}${fraction}求面积`)).toBe(`${'已'.repeat(118)}…`)
  expect(content('知'.repeat(130))).toBe(`${'知'.repeat(120)}…`)
})

test.each([
  ['第 12 题（3）', { no: 12, sub: 3 }],
  ['第3题2', { no: 3, sub: 2 }],
  ['3(2)', { no: 3, sub: 2 }],
  ['3.2', { no: 3 }],
  ['练习', undefined],
  ['第0题', undefined],
])('the label "%s" means %j', (label, number) => expect(parseQuestionNumber(label)).toEqual(number))

const paper = `【第 1 页】
1. 计算 3+4
2.（6分）已知 a=1 〔图：三角形〕
（1）求 a+b 的值
（2）求 b 的值 [学生手写] b=2
3. 下一题`

test.each([
  [paper, '第2题', '已知 a=1 （1）求 a+b 的值 （2）求 b 的值'],
  [paper, '第2题(2)', '求 b 的值'],
  [paper, '第9题', undefined],
  ['（1）第一问内容\n接着写\n（2）第二问', '第1题', '第一问内容 接着写'],
  ['① 甲的内容 ② 乙的内容 【第 2 页】', '第2题', '乙的内容'],
  ['1. 对', '1', undefined],
  [`1. ${'长'.repeat(121)}`, '1', `${'长'.repeat(120)}…`],
])('the stem from %j for %s', (content, label, stem) =>
  expect(extractQuestionStem(content, label)).toBe(stem),
)

test.each([
  ['第3题(2)：求x', '第3题(2)', '求x'],
  ['3. 求x', '第4题', '3. 求x'],
  ['03. 求x', '3', '03. 求x'],
  ['（3）求x', '3', '求x'],
  ['③求x', '3', '求x'],
  ['3.', '3', '3.'],
])('"%s" under the label %s reads "%s"', (stem, label, text) =>
  expect(stripQuestionNumber(stem, label)).toBe(text),
)

const item = (question: string, questionText = '', asked = '') => ({ question, questionText, asked })

it('prefers the stored question of a wrong item', () => {
  expect(wrongItemStem(item('第2题', ' 2. 求 b '), paper)).toBe('求 b')
  expect(wrongItemStem(item('第1题'), paper)).toBe('计算 3+4')
  expect(wrongItemStem(item('第1题'), '')).toBe('')
})

test.each([
  // The mark of a repeated number belongs to the label, and the question is the second that opens with it.
  ['第1题（第 2 个）', '第1题（第 2 个）', '解方程 x+3=5'],
  ['第1题（第 3 个）', '第1题（第 3 个）', ''],
  ['第1题 解方程 x+3=5（第 2 个）', '第1题（第 2 个）', '解方程 x+3=5'],
  // A question ends where its section or its page ends.
  ['第2题', '第2题', '无理数有几个？'],
  ['', '第3题', '画出数轴'],
])('the wrong item headed "%s" with the label %s asks "%s"', (stored, label, stem) => {
  const twoParts = `【第 1 页】
一、选择
1. 计算 3+4
2. 无理数有几个？
二、解答
1. 解方程 x+3=5
3. 画出数轴
【第 2 页】
八年级数学 勾股定理与实数 单元练习`
  expect(wrongItemStem(item(label, stored), twoParts)).toBe(stem)
})

const exam = `三、阅读理解
Tom has a dog.
21. What has Tom?
A. A cat. B. A dog. [学生手写] A
22. Where is it? [批改] ✗
四、解答题
23. ${'已知'.repeat(80)}`

const floating = `一、选择题
1. 鸡蛋在两杯液体中受到的浮力（ A ）
〔图：左杯清水，鸡蛋沉在杯底；右杯盐水，鸡蛋浮着〕
A. 清水中大　B. 盐水中大　C. 无法判断
2. 一艘轮船从长江驶入大海，它受到的浮力（ C ）
A. 变大　B. 变小　C. 不变`

test.each([
  // An option may say 判断, as the headings of parts do, and an answer may lack its mark.
  [
    floating,
    '第1题',
    '鸡蛋在两杯液体中受到的浮力（ ）\n〔图：左杯清水，鸡蛋沉在杯底；右杯盐水，鸡蛋浮着〕\nA. 清水中大 B. 盐水中大 C. 无法判断',
  ],
  // The givens above a part and the note on the figure, but nothing of what the pupil wrote.
  [paper, '第2题(2)', '已知 a=1 〔图：三角形〕\n（1）求 a+b 的值\n（2）求 b 的值'],
  [paper, '第1题', '计算 3+4'],
  [exam, '第21题', '三、阅读理解\nTom has a dog.\n21. What has Tom?\nA. A cat. B. A dog.'],
  [exam, '第23题', '已知'.repeat(80)],
  [exam, '第9题', '短'],
  [undefined, '第1题', '短'],
])('of %j the model gets all of %s', (content, label, whole) =>
  expect(wholeQuestion(content, item(label), '短')).toBe(whole),
)

it('says with the report what the photo of the question did not show', () => {
  const blurred = '4. 画图。\n5. 抛物线 y=x² 向上平移〔此处看不清〕个单位，得到的抛物线是____。\n6. 下一题'
  const seen = '抛物线 y=x² 向上平移 3 个单位后的解析式'
  expect(wrongItemStem(item('第5题', '', seen), blurred)).toBe(seen)
  expect(wholeQuestion(blurred, item('第5题', '', seen), seen)).toBe(
    `抛物线 y=x² 向上平移〔此处看不清〕个单位，得到的抛物线是____。\n看不清的地方，检查报告里写的是：${seen}`,
  )
  expect(wrongItemStem(item('第5题'), blurred)).toBe('抛物线 y=x² 向上平移 个单位，得到的抛物线是____。')
})
