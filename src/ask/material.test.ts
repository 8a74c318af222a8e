/*
 * Checks the way of a page into a prompt, in about the order in which it goes: HTML becomes tidy
 * text, text that is too long is cut down to the sections or questions that the pupil means, and
 * the result is framed with the rules for answering. The companion's view of a running homework is
 * checked beside it. The tests share `assignment` and `board` and therefore spread copies of them
 * instead of changing them. Settings are shared as well and are put back after each test.
 */
import { afterEach, expect, it } from 'vitest'
import type { Assignment, AssignmentBoard } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import type { WrongItem } from '../../common/records/study'
import { applySettings } from '../window/settings'
import { companionFacts, companionMaterial } from '../companion/companionMaterial'
import { afterTalk } from './asked'
import {
  ASK_BAG_KEY,
  assignmentTextMaterial,
  boardTabMaterial,
  fitMaterial,
  wrongItemsText,
} from './material'
import { materialPrompt } from './materialPrompt'
import { htmlToMarkdown, tidyMaterialText, truncateMaterial } from './materialText'
import { pickSections, scoreSections, splitSections } from './sections'

// Entities are decoded once only: `&amp;lt;` ends as `&lt;`, not as a bracket. A bare `<` in a
// sentence is no tag and stays, while a script goes as a whole, with the markup inside its string.
// The two `kb-` classes become labelled lines of their own.
it.each([
  [
    '<head><title>x</title></head><body><h2>一、<b>密度</b></h2>\n  <p>质量&divide;体积&amp;lt;</p></body>',
    '## 一、密度\n质量÷体积&lt;',
  ],
  [
    '<ol><li>甲<ol><li>乙</li><li>丙</li></ol></li><li>丁</li></ol><ul><li>戊</li></ul>',
    '1. 甲\n1. 乙\n2. 丙\n\n3. 丁\n\n- 戊',
  ],
  ['<table><tr><td>铁</td><td>7.9</td></tr></table>当 x < 3 时<br>成立', '| 铁 | 7.9\n\n当 x < 3 时\n成立'],
  ['<script>let a = "<p>密码</p>"</script><!-- 注 -->', ''],
  [
    '<ul><li><strong>勾股定理</strong> 说三边的关系。<span class="kb-exam">求第三边</span><span class="kb-trap">没找直角</span></li></ul>',
    '- 勾股定理 说三边的关系。\n考点：求第三边\n易错：没找直角',
  ],
])('reads the page %s', (html, text) => expect(htmlToMarkdown(html)).toBe(text))

// The wide space counts as a blank like the others, and several empty lines shrink to one.
it('tidies text', () => {
  expect(tidyMaterialText(' a\u3000 b \r\n\r\n\r\n\r\n c ')).toBe('a b\n\nc')
})

// Both texts have ten characters and a limit of nine. Going back to the line break costs the first
// one digit, so it is done; the second would keep only two characters, so it is cut in the middle
// of its line.
it('cuts at the end of a line only when little is lost', () => {
  expect(truncateMaterial('1234567\n90', 9).text).toBe('1234567')
  expect(truncateMaterial('12\n4567890', 9).text).toBe('12\n456789')
})

const long = (text: string) => text.padEnd(5000, '。')
/**
 * Three sections of 5005 characters each, 15,017 with the breaks between them: too much for the
 * 12,000 that a page may bring, while any two fit.
 */
const LECTURE = [
  `# 密度\n${long('单位体积的质量')}`,
  `# 浮力\n${long('阿基米德')}`,
  `# 压强\n${long('单位面积的压力')}`,
].join('\n')
const fit = (text: string, question?: string) =>
  fitMaterial({ key: 'lesson', label: '作后检查', icon: '' }, text, question)

// The budget is met exactly at 12,000; one character more and the page is cut. A single heading
// leaves nothing to choose between, so only the head is taken, as without headings. A question of
// blanks counts as none.
it.each([
  ['一字不多', 'a'.repeat(12_000), '', { mode: 'full', usedLength: 12_000 }],
  ['没有标题', 'a'.repeat(12_001), '', { mode: 'head', usedLength: 12_000 }],
  ['一个标题', `# 题\n${'a'.repeat(12_000)}`, '', { mode: 'head' }],
  ['没有提问', LECTURE, ' ', { mode: 'sections', sectionCount: 3 }],
  ['问到标题', LECTURE, '浮力怎么算', { mode: 'sections', picked: [2] }],
  ['问到编号', LECTURE, '第 3 节讲了什么', { mode: 'sections', picked: [3] }],
  ['说出编号', LECTURE, '第三节讲了什么', { mode: 'sections', picked: [3] }],
  ['问到结尾', LECTURE, '最后那里', { mode: 'sections', picked: [2, 3] }],
])('fits a page into its budget: %s', (_, text, question, expected) => {
  const material = fit(text, question)
  expect(material).toMatchObject({ fullLength: text.length, ...expected })
  expect(material.text.length).toBe(material.usedLength)
  // The limit holds for the whole text that goes along, whatever stands around the chosen
  // sections.
  expect(material.usedLength).toBeLessThanOrEqual(12_000)
})

// The number is the length of the whole page, not of what is sent. Before there is a question the
// notice can't name sections yet; a page that fits gets no bracket at all.
it('tells the pupil how much of the page goes along', () => {
  const start = `已带入作后检查${LECTURE.length}字`
  expect(fit(LECTURE).notice).toBe(
    `${start}（较长，提问时按问题带入相关章节，小标题全文都在），哪里不明白马上问`,
  )
  expect(fit(LECTURE, '浮力').notice).toBe(
    `${start}（较长，已按提问带入第 2 节 / 全 3 节，小标题全文都在），哪里不明白马上问`,
  )
  expect(fit('短').notice).toBe('已带入作后检查1字，哪里不明白马上问')
})

it('brings the questions that are named, with the text that they are about', () => {
  // Page `no` holds the questions 2·no−1 and 2·no, so 15 and 16 stand on page 8. The row of bare
  // numbers at the end of every page is there to mislead: finding "15" somewhere must not be
  // enough. The second question has its answer in front of its number, so it doesn't begin its
  // line.
  const page = (no: number) =>
    `【第 ${no} 页】\nPassage ${no}.\n${'The boy walked on. '.repeat(80)}\n${no * 2 - 1}. 题甲${no}\nA. yes\n（ B ）${no * 2}. 题乙${no}\n${'1 2 3 15 16 18 '.repeat(9)}`
  const content = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(page).join('\n\n')
  // Only page 5 gets the heading of a third part, which keeps ‹第三大题› apart from question 3 on page
  // 2.
  const homework = (question: string) =>
    assignmentTextMaterial(
      { requirement: '', content: content.replace('Passage 5.', 'Passage 5.\n三、应用题') },
      question,
    )!.text
  // About 220 characters for each of 40 sections, well over the 6000 allowed below. The headings
  // differ in nothing but their number, so the number alone can pick one.
  const report = Array.from(
    { length: 40 },
    (_, at) => `## 第 ${at + 1} 题：用简便方法计算\n讲${at + 1}。${'先看条件。'.repeat(40)}`,
  )
  // Each row has the question, the page it must lead to and words from the right place there. In
  // the last two the number comes from earlier turns: ‹那上一题呢› after question 16 means 15, although
  // another turn lies between them.
  for (const [question, no, own] of [
    ['第15题为什么选B', 8, '题甲8'],
    ['第十六题呢', 8, '题乙8'],
    ['第 9、18 题', 9, '题乙9'],
    ['第六页那篇讲了什么', 6, '题甲6'],
    ['17', 9, '题甲9'],
    ['第三大题怎么写', 5, '三、应用题'],
    [afterTalk('没听懂，再讲一遍', ['作文怎么写', '第15题为什么选B', '好的']), 8, '题甲8'],
    [afterTalk('那上一题呢', ['第16题怎么做', '没听懂']), 8, '题甲8'],
  ] as const) {
    expect(homework(question)).toContain(own)
    expect(homework(question)).toContain(`Passage ${no}.`)
  }
  // The first and the last, and 9 beside 29, which a search for mere digits would mix up.
  for (const no of [1, 9, 29, 40]) {
    const { text } = fitMaterial({ key: 'lesson', label: '', icon: '' }, report.join('\n'), `第${no}题`, 6000)
    expect(text).toContain(`讲${no}。${'先看条件。'.repeat(40)}`)
    expect(text.length).toBeLessThanOrEqual(6000)
  }
})

// Text in front of the first heading becomes a section with an empty heading, and a heading
// without text below it still counts as one.
it('numbers the sections that have text and weighs them', () => {
  const sections = splitSections('前言\n# 甲部分\n正文\n## 乙\n')
  expect(sections.map(({ index, heading, text }) => [index, heading, text])).toEqual([
    [1, '', '前言'],
    [2, '甲部分', '# 甲部分\n正文'],
    [3, '乙', '## 乙'],
  ])
  expect(scoreSections(sections, '甲部分')).toEqual([0, 3 + 3 + 8, 0])
  // Case makes no difference: ‹lucy› finds the heading ‹Lucy›, and the section about Tom gets
  // nothing.
  expect(scoreSections(splitSections('# Tom\nHe ran.\n# Lucy\nShe walks.'), 'lucy怎么上学')).toEqual([
    0,
    3 + 8,
  ])
  // The list names all sections, also those left out, indented by level. Their lengths include the
  // heading: `# 甲部分`, a line break and two characters make 8.
  expect(pickSections(sections, '', 1000)!.text).toBe(
    [
      '【本页的小标题总览】（全文共 3 节，下面只带其中几节的正文）',
      '1. （开头）（约 2 字）',
      '2. 甲部分（约 8 字）',
      '  3. 乙（约 4 字）',
      '',
      '【以下几节的正文，是按学生这一句提问挑出来的】',
      '—— 第 1 节「开头」 ——',
      '前言',
    ].join('\n'),
  )
  expect(splitSections('没有标题\n的文字')).toEqual([])
})

const assignment = {
  subject: '物理',
  title: '密度练习',
  type: 'paper',
  requirement: '写过程',
  content: '1. 求 $\\rho$',
} as Assignment
/**
 * Each member brings something that must go: a code fence, tags, a script that leaves nothing, a
 * blank entry.
 */
const board = {
  knowledgeMap: '```markdown\n# 密度\n```',
  previewBrief: '<p>公式</p>',
  lectureReport: '<script>1</script>',
  weakPoints: [' 单位换算 ', ''],
} as AssignmentBoard
const QUESTIONS = '【作业原题】（作业内容页识别出的全部题目，对照它判断学生问的是哪一道）\n1. 求 $\\rho$'

// The other tabs get the homework's questions in front; `content` is those questions already. The
// lesson holds only a script, so nothing but the questions remains.
it.each([
  ['content', '作业登记', '1. 求 $\\rho$'],
  ['map', '知识大纲', `${QUESTIONS}\n\n# 密度`],
  ['preview', '知识清单', `${QUESTIONS}\n\n公式`],
  ['lesson', '作后检查', QUESTIONS],
  ['weak', '归纳总结', `${QUESTIONS}\n\n1. 单位换算\n\n本次的错题：\n1. 未标号\n   错因：看错单位`],
])('takes the page %s of a board', (block, label, text) => {
  // Blank names count as missing, so the item is listed as ‹未标号›.
  const wrongItems = [{ question: ' ', questionText: '', reason: '看错单位' } as WrongItem]
  expect(boardTabMaterial(block, board, { assignment, wrongItems })).toMatchObject({ label, text })
})

it('has nothing to ask about where nothing is', () => {
  expect(boardTabMaterial('map', undefined, { assignment })).toBeUndefined()
  expect(boardTabMaterial('content', undefined)).toBeUndefined()
  expect(boardTabMaterial('content', undefined, { assignment: { title: '背诵' } })?.text).toBe('标题：背诵')
  expect(assignmentTextMaterial({ requirement: ' ' })).toBeUndefined()
  expect(wrongItemsText([null])).toBe('')
})

// The key changes as soon as the board has a lecture report, and with it the rules that the prompt
// gives.
it('coaches through a homework until it was looked through', () => {
  const material = assignmentTextMaterial(assignment)!
  expect([material.key, material.label]).toEqual(['companion', '作业要求与作业内容'])
  expect(material.text).toBe('【作业要求】\n写过程\n\n【作业内容】\n1. 求 $\\rho$')
  expect(assignmentTextMaterial({ ...assignment, board: { lectureReport: '<p>好</p>' } })!.key).toBe('lesson')
})

it('knows what went wrong once the work was looked through, the question that is asked about first', () => {
  // Each reason is 4000 characters long, so the two together press on the room for the homework.
  const items = ['第1题', '第2题'].map((question) => ({ question, reason: '看错'.repeat(2000) }) as WrongItem)
  const marked = { ...assignment, board: { lectureReport: '<p>好</p>' } as AssignmentBoard }
  const text = (question: string) => assignmentTextMaterial(marked, question, items)!.text
  const [named, bare] = [
    { question: '第1题', questionText: '第 1 题', asked: '求密度' },
    { question: '第2题', questionText: '第 2 题' },
  ] as WrongItem[]
  // ‹第 1 题› differs from ‹第1题› only in blanks and isn't given a second time; `asked` is new and
  // becomes a line of its own.
  expect(wrongItemsText([named, bare])).toBe('本次的错题：\n1. 第1题\n   题干：求密度\n2. 第2题')
  const states = ['mastered', 'ignored', 'open'].map((state) => ({ ...bare, state }) as WrongItem)
  expect(wrongItemsText(states)).toBe(
    '本次的错题（共 3 道：还没掌握 1 道，已掌握 1 道，已忽略 1 道）：\n1. 第2题（已掌握）\n2. 第2题（已忽略）\n3. 第2题',
  )
  // The item that is asked about moves to the front and is numbered 1 there, though it was second
  // in the list.
  expect(text('为什么我第 2 题错了')).toMatch(/本次的错题：\n1. 第2题\n {3}错因：看错/)
  // However much that is, the homework itself has room.
  expect(text('')).toContain('【作业内容】\n1. 求 $\\rho$')
  expect(assignmentTextMaterial(assignment, '', items)!.text).not.toContain('错题')
  // Two photos of the finished work, of which the report covers one, so the text has to say that
  // the check isn't complete.
  const half = { ...marked, images: { before: [], after: ['1.jpg', '2.jpg'] } }
  half.board = { lectureReport: '<p>好</p>', lecturePhotos: ['1.jpg'] }
  expect(assignmentTextMaterial(half)!.text).toContain('还没有检查完')
})

// The time is handed in, so no clock is needed: 12 of 30 minutes leave 18, and 35 are 5 too many.
it('tells how a companion session stands', () => {
  const startedAt = 1_000_000
  const at = (minutes: number) => startedAt + minutes * 60_000
  const working = (plannedMinutes: number | null): Assignment => ({
    ...assignment,
    companion: { mode: 'coach', startedAt, plannedMinutes, shots: [], asks: [] },
  })
  const last = (planned: number | null, minutes: number) =>
    companionMaterial(working(planned), at(minutes))!.text.split('\n').at(-1)
  expect(last(30, 12)).toBe('计划：30 分钟，还剩 18 分钟')
  expect(last(30, 35)).toBe('计划：30 分钟，已超出 5 分钟')
  expect(last(null, 5)).toBe('计划：学生没说要写多久（不要再追问时长，也别说"还剩多少"）')
  expect(companionMaterial(assignment, at(1))).toBeUndefined()
  const facts = companionFacts(working(30), at(12))
  expect(facts).toContain(
    `作业标题：密度练习\n科目：物理\n作业类型：试卷/练习\n当前模式：助我答题\n\n${QUESTIONS}\n\n已写 12 分钟，学生计划 30 分钟。\n\n`,
  )
  // Built from local time, so that 19:08 comes out in any time zone.
  const shots = [{ name: 'a.jpg', at: new Date(2026, 10, 5, 19, 8).getTime(), progress: '第3题' }]
  const companion = { ...working(30).companion!, shots }
  expect(companionFacts({ ...assignment, companion }, at(12))).toContain('19:08 拍到他做到了第3题')
  // He asks "看看我写得对不对" with the camera's picture before him.
  expect(facts).toMatch(/看不到摄像头的画面.*截图/)
})

// What applySettings sets outlasts a test; without this the changed style would reach whatever
// runs next.
afterEach(() => applySettings({} as AppSettings))

it('frames a page with the rules for answering about it', () => {
  const map = boardTabMaterial('map', board, { assignment })!
  const prompt = materialPrompt(map, { subject: '未识别', title: '密度练习', focus: '第 1 题' })
  expect(prompt).toMatch(/^【资料：知识大纲】\n/)
  expect(prompt).toContain('资料来自作业《密度练习》。')
  expect(prompt).toContain('「第 1 题」')
  expect(prompt).toContain('先提示、后答案')
  expect(prompt).not.toContain('念给他听')
  expect(materialPrompt(map, { spoken: true })).toContain('念给他听')
  // The material comes last, after all rules, and its text is unchanged inside the tags.
  expect(prompt.endsWith(`<资料 页="知识大纲">\n${map.text}\n</资料>`)).toBe(true)

  // The bag holds no homework, so nothing of it is held back.
  const bag = { ...map, key: ASK_BAG_KEY, label: '疑问袋' }
  const bagPrompt = materialPrompt(bag, { subject: '综合', title: '全部 疑问袋' })
  expect(bagPrompt).not.toMatch(/资料来自|先提示、后答案/)

  applySettings({ prompts: { 'kb.style': '只用一句话回答。' } } as unknown as AppSettings)
  // Only section 2 goes along here, so the prompt must also say what to answer about a section
  // that doesn't.
  const lesson = materialPrompt(fit(LECTURE, '浮力'), {})
  expect(lesson).toContain('只用一句话回答。')
  expect(lesson).toContain('第 N 节〈章节名〉这轮没带进来，把问题写具体些我再调')
  expect(lesson).not.toContain('先提示、后答案')
})
