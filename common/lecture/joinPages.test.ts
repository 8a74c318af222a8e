/*
 * Checks how the reports on several photos become one: repeated labels get a count such as （第 2
 * 个）, and a question that is told on two photos is left once. The helpers build small pages of
 * HTML, joinPages puts them together, and parseLectureNav reads the result back, so that
 * expectations can be written as labels, with or without verdicts. The first tests deal with
 * naming; those behind them need questions with answers and explanations, because there the
 * contents tell whether two photos show the same page.
 */
import { expect, test } from 'vitest'
import { ELSEWHERE } from './answerSheets'
import { joinPages, namedPages } from './joinPages'
import { parseLectureNav } from './report'

/**
 * The attribute, the verdict and the answer are the same everywhere, so the words of the headings
 * are all in which these questions differ.
 */
const page = (...headings: string[]) =>
  headings.map((text) => `<h2 data-no="1" data-verdict="bad">${text}</h2><p>你的作答：3</p>`).join('')
/**
 * Each argument is one photo, in order; an empty string keeps the place of a photo without a
 * report.
 */
const labels = (...pages: string[]) => parseLectureNav(joinPages(pages)).map(({ label }) => label)

// The count belongs to the label as the nav shows it, not to the full heading: 完成第1题 and 完成第2题 are
// both cut to 完成第…, so the second gets （第 2 个） although its number differs. For the same reason
// the 文言文 and the 现代文 count apart, and other words behind a colon make no new label. Counting runs
// on from page to page, past an empty one too.
test.each<[string, string[], string[]]>([
  [
    'parts that number anew',
    [page('第 1 题', '第 2 题', '第 1 题', '第 2 题')],
    ['第1题', '第2题', '第1题（第 2 个）', '第2题（第 2 个）'],
  ],
  [
    'a page that begins as the last one ended',
    [page('第1题'), '', page('第1题')],
    ['第1题', '第1题（第 2 个）'],
  ],
  [
    'words that are all asked for under one number',
    [page('第2题', '第2题', '第2题')],
    ['第2题', '第2题（第 2 个）', '第2题（第 3 个）'],
  ],
  [
    'numbers before a colon, also inside a tag',
    [page('第1题：填空', '第1题：计算', '<b>第1题</b>：证明')],
    ['第1题', '第1题（第 2 个）', '第1题（第 3 个）'],
  ],
  [
    'labels that are cut off',
    [page('阅读下面的文言文，完成第1题', '阅读下面的文言文，完成第2题')],
    ['阅读下面的文言文，完成第…', '阅读下面的文言文，完成第…（第 2 个）'],
  ],
  [
    'labels that begin alike and come twice each',
    [
      page(
        ...['阅读下面的文言文，完成第1题', '阅读下面的文言文，完成第2题'],
        ...['阅读下面的现代文，完成第3题', '阅读下面的现代文，完成第4题'],
      ),
      page('第10题第2问', '第10题第3问'),
      page('第10题第2问', '第10题第3问'),
    ],
    [
      ...['阅读下面的文言文，完成第…', '阅读下面的文言文，完成第…（第 2 个）'],
      ...['阅读下面的现代文，完成第…', '阅读下面的现代文，完成第…（第 2 个）'],
      ...['第10题第2问', '第10题第3问', '第10题第2问（第 2 个）', '第10题第3问（第 2 个）'],
    ],
  ],
])('%s', (_, pages, expected) => expect(labels(...pages)).toEqual(expected))

test('a page is counted by its photo, also while another is still missing', () => {
  // The paragraph says 第 1 页 as well, so a renumbering that reached past the heading would show.
  const check = '<h2>📖 第 1 页 · 抄写检查</h2><p>第 1 页抄得好</p>'
  // The empty page adds no blank line to the result but still counts: the last heading becomes 第 3
  // 页, not 第 2 页.
  expect(joinPages([check, '', check])).toBe(`${check}\n${check.replace('第 1 页 ·', '第 3 页 ·')}`)
})

test('everything but the headings stays as it is', () => {
  // The title and the closing heading name no question; they come twice and get no count.
  const html = `<h1>数学</h1>${page('第1题')}<h2>这次做得怎么样</h2><p>好</p>`
  // A string given to replace changes the first match alone, here the question's heading. The
  // first page is expected back character for character, with one line break between the two.
  expect(joinPages([html, html])).toBe(`${html}\n${html.replace('第1题', '第1题（第 2 个）')}`)
})

/**
 * The attribute data-no stays 1 whatever number the heading tells, so the expected labels rest on
 * the heading.
 */
const question = (heading: string, verdict: string, items: Record<string, string>) =>
  `<h2 data-no="1" data-verdict="${verdict}">${heading}</h2>` +
  Object.entries(items)
    .map(([label, text]) => `<p><strong>${label}</strong>：${text}</p>`)
    .join('')
/**
 * A right answer comes with its explanation, but without the question asked or the pupil's own
 * words. 正确答案 is thus the one item that this shares with a question built by bad; anything else
 * that links the two has to be found across items, such as the question there and the explanation
 * here.
 */
const ok = (no: number, right: string, why: string) =>
  question(`第 ${no} 题`, 'ok', { 正确答案: right, 解题思路: why })
/**
 * Carries no explanation. Another verdict is passed where the answer is a note and not the pupil's
 * work, such as 〔未作答〕 with blank or 〔看不清〕 with unknown.
 */
const bad = (no: number, right: string, asked: string, answer: string, verdict = 'bad') =>
  question(`第 ${no} 题`, verdict, { 这道题在问什么: asked, 正确答案: right, 你的作答: answer })
/**
 * The verdict shows which telling of a question survived: after a correction, 第2题 bad has to be
 * gone and 第2题 ok left. The order is compared as well, so a question that lands in the wrong place
 * fails too.
 */
const verdicts = (...pages: string[]) =>
  parseLectureNav(joinPages(pages)).map(({ label, verdict }) => `${label} ${verdict}`)

test('a question of its own in each part stays one, though all are called alike', () => {
  // Number, right answer and wrong answer are equal in all three, and they stand on one page; the
  // question asked is the sole difference. Joining them by number and answers would lose two.
  const part = (asked: string) => bad(1, '2', asked, '3')
  expect(labels(part('求绝对值') + part('算乘方') + part('化简'))).toEqual([
    '第1题',
    '第1题（第 2 个）',
    '第1题（第 3 个）',
  ])
})

// The empty first page makes this photo 2, so 第一页 turns into 第2页, whereas 第36页 is kept as it was
// printed.
test('the number of a printed page is none of a photo', () =>
  expect(labels('', page('第36页第2题', '第一页第3题'))).toEqual(['第36页第2题', '第2页第3题']))

/**
 * Indexes are one less than the question numbers: BOOK[1] is question 2. Questions 2 and 3 are
 * wrong, so that cases below can correct them on a later photo. All four right answers differ,
 * units included.
 */
const BOOK = [
  ok(1, '12 厘米', '周长是四条边的和，边长乘 4 就是正方形的周长。'),
  bad(2, '24 平方米', '长方形菜地的面积是多少', '20 平方米'),
  bad(3, '6 棵', '路的一边每隔 5 米种一棵树，两端都种，要几棵树', '5 棵'),
  ok(4, '3 倍', '大数除以小数，就是几倍。'),
]

/** Two exercises of one lesson: explained alike, and three of four results are equal. */
const EQUATIONS = [
  bad(1, 'x=5', '解方程 3x+5=20', '25/3') +
    ok(2, 'x=5', '先去括号，再移项。') +
    ok(3, 'x=4', '把含 x 的项移到左边，移项要变号。') +
    bad(4, 'x=6', '解方程 x/2+1=4', '7'),
  ok(1, 'x=5', '先移项，再把系数化为 1。') +
    bad(2, 'x=5', '解方程 3(x+2)=21', '19/3') +
    ok(3, 'x=4', '把含 x 的项移到左边，移项要变号。') +
    bad(4, 'x=9', '解方程 x/3-2=1', '-3'),
]
/**
 * The answer is the constant from answerSheets in place of anything the pupil wrote. Such a page
 * takes its verdicts from a later photo of the same questions, as with the solved equations, but
 * stays unknown when the later photo is another page: 20 厘米 against 24 厘米 keeps them apart,
 * although both have 14 米 in question 2.
 */
const elsewhere = (no: number, right: string, asked: string) => bad(no, right, asked, ELSEWHERE, 'unknown')
/**
 * Question 1 holds its two points in one answer, where the next constant tells them as two
 * questions. Whichever of the two comes later is kept, unless it shows only a part: the lower half
 * of the page must not push out the whole question.
 */
const WHOLE =
  bad(1, '①秦国；②使国力增强，为统一打下基础', '商鞅在哪国变法，有什么作用', '①齐国；②使百姓贫穷') +
  ok(2, '儒家', '孔子主张仁。')
/**
 * Both parts are built as question 1 and renamed afterwards; the heading comes first, so that is
 * what replace changes. The second answer lacks the 使 of the whole one, which means that the two
 * tellings agree without being equal letter by letter.
 */
const IN_PARTS =
  bad(1, '秦国', '商鞅在哪国变法', '齐国').replace('第 1 题', '第1题(1)') +
  bad(1, '国力增强，为统一打下基础', '变法有什么作用', '使百姓贫穷').replace('第 1 题', '第1题(2)') +
  ok(2, '儒家', '孔子主张仁。')
/** Its two parts number anew. */
const CIRCLE = [
  bad(1, '18.84 厘米', '半径 3 厘米的圆周长是多少', '9.42 厘米'),
  ok(2, '50.24 平方厘米', '先求半径，再用面积公式。'),
  bad(1, '×', '半径 2 厘米的圆，周长和面积相等', '√'),
  ok(2, '√', '直径所在的直线都是对称轴。'),
]

// Two photos of one page leave each question once, normally in its later telling: 第2题 turns from
// bad to ok. Where a correction was photographed alone, the question moves to the end of its own
// page, before the next one. Different pages keep everything, with a count on the second. Equal
// results do not make the same page: 27÷4.5 and 21÷3.5 both give 6 and stay two questions, as do
// two sentences answered with B. Nor does a later telling win that says less: 〔看不清〕 leaves the
// earlier bad of question 3 standing.
test.each<[string, string[], string[]]>([
  [
    'two pages of one lesson',
    EQUATIONS,
    [
      ...['第1题 bad', '第2题 ok', '第3题 ok', '第4题 bad'],
      ...['第1题（第 2 个） ok', '第2题（第 2 个） bad', '第3题（第 2 个） ok', '第4题（第 2 个） bad'],
    ],
  ],
  [
    'a page that was forgotten, beside the next one',
    [
      elsewhere(1, '20 厘米', '长方形长 6 厘米，宽 4 厘米，周长是多少') +
        elsewhere(2, '14 米', '菜地一面靠墙，篱笆多长'),
      ok(1, '24 厘米', '长加宽的和乘 2。') + ok(2, '14 米', '靠墙的一面不用围。'),
    ],
    ['第1题 unknown', '第2题 unknown', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  [
    'two photos that overlap where the next part begins',
    [CIRCLE.slice(0, 3).join(''), CIRCLE.slice(2).join('')],
    ['第1题 bad', '第2题 ok', '第1题（第 2 个） bad', '第2题（第 2 个） ok'],
  ],
  [
    'equations, photographed before and after they were solved',
    [
      elsewhere(1, 'x=5', '解方程 4x-7=13') +
        elsewhere(2, 'x=5', '解方程 3(x+2)=21') +
        elsewhere(3, 'x=3', '解方程 7x-4=3x+8'),
      ok(1, 'x=5', '先移项，再把系数化为 1。') +
        ok(2, 'x=5', '先去括号，再把系数化为 1。') +
        ok(3, 'x=3', '移项要变号，最后把系数化为 1。'),
    ],
    ['第1题 ok', '第2题 ok', '第3题 ok'],
  ],
  [
    'two pages about circles, with equal results from other numbers',
    [
      bad(1, '25.12 米', '花坛的半径是 4 米，走一圈多少米', '12.56 米') +
        bad(2, '50.24 平方厘米', '半径 4 厘米的圆面积是多少', '25.12') +
        bad(3, '62.8 厘米', '分针长 10 厘米，走一圈针尖走多远', '314'),
      bad(1, '25.12 米', '水池的直径是 8 米，栏杆长多少米', '50.24 米') +
        bad(2, '50.24 平方厘米', '直径 8 厘米的圆面积是多少', '200.96') +
        ok(3, '31.4 厘米', '直径乘圆周率。'),
    ],
    [
      ...['第1题 bad', '第2题 bad', '第3题 bad'],
      ...['第1题（第 2 个） bad', '第2题（第 2 个） bad', '第3题（第 2 个） ok'],
    ],
  ],
  [
    'two pages about circles, told with nothing but the numbers of the lesson',
    [
      ok(1, '25.12 米', '一圈的长是 2×3.14×半径。') + bad(2, '6.28 米', '半径 1 米的圆周长', '3.14 米'),
      ok(1, '25.12 米', '围栏的长是 2×3.14×半径。') + ok(2, '9.42 米', '直径乘 3.14。'),
    ],
    ['第1题 ok', '第2题 bad', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  [
    'two pages about circles, of which the second is all right and tells only the way',
    [
      bad(1, '18.84 分米', '半径 3 分米的圆周长是多少', '9.42 分米') +
        ok(2, '28.26 平方米', '半径是 3 米，3 的平方乘 3.14。') +
        bad(3, '2 米', '用 12.56 米的铁丝围一个圆，求半径', '4 米'),
      ok(1, '18.84 分米', '直径乘圆周率，3.14×6=18.84。') +
        ok(2, '28.26 平方米', '先求 3 的平方，再乘 3.14。') +
        ok(3, '4 米', '先求直径 8，再除以 2。'),
    ],
    [
      ...['第1题 bad', '第2题 ok', '第3题 bad'],
      ...['第1题（第 2 个） ok', '第2题（第 2 个） ok', '第3题（第 2 个） ok'],
    ],
  ],
  [
    'two pages that ask alike of another treaty',
    [
      bad(1, '香港岛给英国', '割让了哪里', '九龙') +
        ok(2, 'B', '看通商口岸。') +
        bad(3, '开始沦为半殖民地半封建社会', '对中国社会有什么影响', '人民没有饭吃'),
      bad(1, '台湾岛给日本', '割让了哪里', '香港') +
        ok(2, 'B', '看通商口岸。') +
        bad(3, '半殖民地化程度大大加深', '对中国社会有什么影响', '日本人来做生意'),
    ],
    [
      ...['第1题 bad', '第2题 ok', '第3题 bad'],
      ...['第1题（第 2 个） bad', '第2题（第 2 个） ok', '第3题（第 2 个） bad'],
    ],
  ],
  [
    'two pages of which one has for a mistake what is right on the other',
    [
      bad(1, '不完全变态发育', '蝗虫属于哪种变态发育', '完全变态发育') + ok(2, '若虫', '看有没有蛹期。'),
      ok(1, '完全变态发育', '家蚕有蛹期，看变态发育的时期。') + ok(2, '若虫', '看有没有蛹期。'),
    ],
    ['第1题 bad', '第2题 ok', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  [
    'a page that was photographed again with the units that it lacked',
    [
      bad(1, '7 盘', '42 个苹果，每盘放 6 个，要几盘', '6 盘') +
        bad(2, '18 支', '每盒 6 支铅笔，3 盒有多少支', '18') +
        bad(3, '6 个', '30 个桃分给 5 只猴，每只几个', '6'),
      ok(1, '7', '想口诀六七四十二。') + ok(2, '18', '求 3 个 6 是多少。') + ok(3, '6', '平均分用除法。'),
    ],
    ['第1题 ok', '第2题 ok', '第3题 ok'],
  ],
  [
    'two pages that ask alike, with mistakes in other questions',
    [
      ok(1, '细胞壁', '看最外层的结构。') +
        bad(2, '细胞核控制遗传，叶绿体进行光合作用', '各个结构有什么功能', '储存水'),
      bad(1, '细胞膜', '图中最外层的结构是什么', '细胞壁') +
        ok(2, '细胞核控制遗传，线粒体进行呼吸作用', '想想各个结构有什么功能。'),
    ],
    ['第1题 ok', '第2题 bad', '第1题（第 2 个） bad', '第2题（第 2 个） ok'],
  ],
  [
    'a sheet in two halves that share a question',
    [
      ok(4, '流线型', '看它的体形。') + ok(5, '鳃', '水里的氧气进入血液。'),
      ok(5, '鳃', '鱼在水里生活。') + ok(6, 'C', '看体表。'),
    ],
    ['第4题 ok', '第5题 ok', '第6题 ok'],
  ],
  [
    'a correction alone, behind the next page',
    [
      BOOK.join(''),
      ok(1, '8', '求差') + bad(2, '30 元', '每支 6 元的笔买 5 支，一共多少元', '11 元'),
      ok(2, '24 平方米', '长方形的面积等于长乘宽。'),
    ],
    [
      ...['第1题 ok', '第3题 bad', '第4题 ok', '第2题 ok'],
      ...['第1题（第 2 个） ok', '第2题（第 2 个） bad'],
    ],
  ],
  [
    'a photo of nothing but a correction',
    [BOOK.join(''), ok(3, '6 棵', '两端都种时，棵数比间隔数多 1。')],
    ['第1题 ok', '第2题 bad', '第4题 ok', '第3题 ok'],
  ],
  [
    'a page that was photographed again with corrections, behind the next one',
    [
      BOOK[0]! + BOOK[1]! + BOOK[2]!,
      ok(4, '8', '求差') + ok(5, '30 元', '单价乘数量。'),
      BOOK[0]! + ok(2, '24 平方米', '长方形的面积等于长乘宽。') + BOOK[2]!,
    ],
    ['第1题 ok', '第2题 ok', '第3题 bad', '第4题 ok', '第5题 ok'],
  ],
  [
    'a mistake that two photos show',
    [BOOK[1]! + BOOK[2]!, ok(1, '5', '求和') + BOOK[2]! + ok(4, '8', '求差')],
    ['第2题 bad', '第1题 ok', '第3题 bad', '第4题 ok'],
  ],
  [
    'unanswered questions, which say nothing',
    [bad(1, '', '求和', '〔未作答〕', 'blank'), bad(1, '', '求和', '〔未作答〕', 'blank')],
    ['第1题 blank', '第1题（第 2 个） blank'],
  ],
  [
    'a page with its corrections, of which one question is cut off and one is blurred',
    [
      BOOK.join(''),
      ok(2, '24平方米', '长方形菜地的面积等于长乘宽。') +
        bad(3, '6 棵', '路的一边每隔 5 米种树，两端都种，一共几棵', '〔看不清〕', 'unknown') +
        ok(4, '3 倍', '用大数除以小数求几倍。'),
    ],
    ['第1题 ok', '第3题 bad', '第2题 ok', '第4题 ok'],
  ],
  [
    'one question on each photo, with the same option ticked for the same reason',
    [
      bad(3, 'B', 'She ___ to school every day. A. go B. goes', 'A'),
      bad(3, 'B', 'My father ___ TV every evening. A. watch B. watches', 'A'),
    ],
    ['第3题 bad', '第3题（第 2 个） bad'],
  ],
  [
    'parts on two photos that number anew and share answers',
    [
      ok(1, 'A', '新能源汽车的销量用科学记数法表示，先数整数位。') +
        ok(2, 'B', '对顶角有公共顶点，两边互为反向延长线。'),
      ok(1, 'A', '宪法是国家的根本法，具有最高的法律效力和地位。') +
        ok(2, 'B', '权利与义务相统一，公民都要依法履行。'),
    ],
    ['第1题 ok', '第2题 ok', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  [
    'two pages whose short sentences begin alike',
    [
      bad(1, "It's a dog.", '看图写句子', "It's a bog.") + ok(2, "It's a cat.", '猫是 cat。'),
      ok(1, "It's a pen.", '钢笔是 pen。') + ok(2, "It's a bag.", '书包是 bag。'),
    ],
    ['第1题 bad', '第2题 ok', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  [
    'two pages with roots and letters in all answers',
    [
      ['√2', '√3', 'a+b', 'a-3b', 'b+c'].map((right, at) => bad(at + 1, right, '化简', '0')).join(''),
      ['√5', '√7', 'a-b', 'a+2b', 'b-c'].map((right, at) => ok(at + 1, right, '合并同类项。')).join(''),
    ],
    [1, 2, 3, 4, 5]
      .map((no) => `第${no}题 bad`)
      .concat([1, 2, 3, 4, 5].map((no) => `第${no}题（第 2 个） ok`)),
  ],
  [
    'a next page with one question, answered with the same letter',
    [
      bad(1, 'F=4 N', '用称重法求浮力', '16 N') + ok(2, '变大', '排开的水变多。'),
      ok(1, 'F=7 N', '用称重法求浮力。'),
    ],
    ['第1题 bad', '第2题 ok', '第1题（第 2 个） ok'],
  ],
  [
    'corrections written with other signs',
    [
      bad(1, '早晨、穿戴', '看拼音写词语', '早晨、穿带') +
        bad(2, "He didn't go.", '改为否定句', 'He not go.'),
      ok(1, '早晨 穿戴', '注意同音字。') + ok(2, 'He didn’t go.', '助动词后用原形。'),
    ],
    ['第1题 ok', '第2题 ok'],
  ],
  [
    'a correction whose formula has other signs around it',
    [bad(1, '\\(\\frac{5}{12}\\)', '还剩几分之几', '7'), ok(1, '$\\frac{5}{12}$', '用单位 1 去减。')],
    ['第1题 ok'],
  ],
  [
    'a page with a question of two parts, and the next one that is explained alike',
    [
      ok(1, '24', '先算括号里面的，再算括号外面的。') +
        question('第2题(1)', 'ok', { 正确答案: '15', 解题思路: '从左往右依次计算。' }) +
        question('第2题(2)', 'bad', {
          这道题在问什么: '用简便方法算 25×36',
          正确答案: '900',
          你的作答: '90',
        }),
      ok(1, '24', '先算括号里面的，再算括号外面的。') + ok(2, '48', '从左往右依次计算。'),
    ],
    ['第1题 ok', '第2题(1) ok', '第2题(2) bad', '第1题（第 2 个） ok', '第2题 ok'],
  ],
  [
    'a page that was taken again, by what the pupil answered',
    [
      bad(1, '(0,2)', '抛物线 y=x²-3x+2 交 y 轴于哪一点', '(2,0)'),
      bad(1, '(0, 2)', '求函数 y=x²-3x+2 的图象和纵轴的公共点', '（2，0）'),
    ],
    ['第1题 bad'],
  ],
  [
    'a correction whose answer is told without its calculation',
    [
      bad(3, '3.14×6÷2+6=15.42（dm）', '半圆形花坛直径 6 分米，围一圈要多长', '9.42 dm'),
      ok(3, '15.42 dm', '别忘了直径这条边。'),
    ],
    ['第3题 ok'],
  ],
  [
    'two pages with equal results of other calculations, of which the second is all right',
    [
      bad(1, '27÷4.5=6（千克）', '苹果每千克 4.5 元，27 元能买多少', '0.6 千克') +
        bad(2, '8÷（5-1）=2（分钟）', '锯成 5 段要 8 分钟，锯一次要几分钟', '1.6 分钟'),
      ok(1, '21÷3.5=6（千克）', '总价除以单价。') + ok(2, '6÷（4-1）=2（分钟）', '次数比段数少 1。'),
    ],
    ['第1题 bad', '第2题 bad', '第1题（第 2 个） ok', '第2题（第 2 个） ok'],
  ],
  ...[
    ['①', '②'],
    ['(1) ', '(2) '],
    ['1、', '2、'],
    ['第一空：', '第二空：'],
    ['1）', '2）'],
    ['空1：', '空2：'],
  ].map(([one, two]): [string, string[], string[]] => [
    `two pages whose answers are told point by point: ${one}, ${two}`,
    [
      bad(1, `${one}春天的嫩叶；${two}秋天的山货`, '根据短文内容填空', `${one}春天的花；${two}秋天的山货`) +
        bad(2, `${one}安静；${two}好像`, '写出近义词', `${one}热闹；${two}好像`),
      bad(1, `${one}刚睡醒的老人；${two}水轮的歌声`, '根据短文内容填空', `${one}白房子；${two}青蛙叫`) +
        ok(2, `${one}西汉；${two}东汉`, '联系上下文。'),
    ],
    ['第1题 bad', '第2题 bad', '第1题（第 2 个） bad', '第2题（第 2 个） ok'],
  ]),
  [
    'a page whose points are told with other marks between them',
    [
      bad(1, '(1) 100；(2) 1000', '口算 25×4 和 125×8', '(1) 100；(2) 900'),
      bad(1, '（1）100（2）1000', '写出 25×4、125×8 的得数', '（1）100（2）900'),
    ],
    ['第1题 bad'],
  ],
  [
    'two pages that ask for the right ones of some statements',
    [bad(1, '选①③', '下列说法正确的是哪几个', '①②'), bad(1, '选②④', '下列说法正确的是哪几个', '①②')],
    ['第1题 bad', '第1题（第 2 个） bad'],
  ],
  [
    'a page that is told whole, then in parts',
    [WHOLE, IN_PARTS],
    ['第1题(1) bad', '第1题(2) bad', '第2题 ok'],
  ],
  ['a page that is told in parts, then whole', [IN_PARTS, WHOLE], ['第1题 bad', '第2题 ok']],
  [
    'the lower half of a page, which shows only the second part of a question',
    [WHOLE, IN_PARTS.slice(IN_PARTS.indexOf('<h2', 1))],
    ['第1题 bad', '第2题 ok'],
  ],
  [
    'one question on each photo, with equal results of other calculations',
    [
      bad(1, '6 千克', '苹果每千克 4.5 元，27 元能买多少', '0.6 千克'),
      ok(1, '21÷3.5=6（千克）', '用总价除以每千克多少元，就是能买多少千克苹果。'),
    ],
    ['第1题 bad', '第1题（第 2 个） ok'],
  ],
  [
    'a correction in a sentence, told in other words',
    [
      bad(1, 'He went home because he was ill.', 'Why did Tom go home?', 'He is ill.') +
        bad(2, '$x\\leq-3$', '解不等式 1-2x≥7', 'x≥-3'),
      ok(1, 'He went home because he was ill.', '在第二段找原因。') + ok(2, 'x≤-3', '除以负数要变号。'),
    ],
    ['第1题 ok', '第2题 ok'],
  ],
])('%s', (_, pages, expected) => expect(verdicts(...pages)).toEqual(expected))

test('what frames a question that counts elsewhere stays whole', () => {
  // Each frame opens before its heading and closes behind the answers. A piece from one heading to
  // the next therefore holds the end of its own frame and the beginning of the following one, but
  // the last piece holds an end alone. Taken out as it is, it would leave a frame on the page that
  // never closes.
  const framed = (...questions: string[]) => questions.map((one) => `<div class="q">${one}</div>`).join('')
  // Questions 3 and 4 stand on both photos. namedPages gives the pages one by one, so the balance
  // is checked within the first page and the second cannot make up for a missing tag.
  const [first = ''] = namedPages([framed(...BOOK), framed(...BOOK.slice(2))])
  // A begin or an end that went missing alone makes the two counts differ.
  expect(first.match(/<div/g)?.length).toBe(first.match(/<\/div>/g)?.length)
})
