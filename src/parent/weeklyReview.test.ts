/*
 * Pins down the parents' weekly account to its exact wording, together with the helpers that find
 * causes, sort questions and hash the text. Small builders make records with plain defaults, which
 * a case overrides where it matters, and `review` completes them into the input of
 * `buildWeeklyReview`. The clock stands at the evening of `TODAY` during each test, so the week
 * runs from 2026-03-03 to 2026-03-09.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { WrongItem } from '../../common/records/study'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { makeAssignment } from '../assignment/records'
import { minutesText, questionCategory } from './factLabels'
import { hashText36 } from './hash'
import { buildWeeklyReview, type WeekRecords } from './weeklyReview'
import { WrongCauses } from './wrongCauses'

const TODAY = '2026-03-09'
/**
 * Without a zone the string is read as local time, so the hour is that of the machine running the
 * tests.
 */
const at = (day: string, time = '17:00') => new Date(`${day}T${time}`).getTime()

beforeEach(() => vi.useFakeTimers({ now: at(TODAY, '21:00') }))
afterEach(() => vi.useRealTimers())

/**
 * The id is made of day and subject: two of the same subject on one day would share it, and
 * questions linked by id could not tell them apart. `more` comes last and wins.
 */
const homework = (day: string, subject: string, type = 'paper', more: Partial<Assignment> = {}) => ({
  ...makeAssignment(day, { id: `${day} ${subject}`, subject, type }),
  ...more,
})
/** So many minutes with the companion. */
const worked = (day: string, minutes: number): Partial<Assignment> => ({
  companionLog: [
    {
      mode: 'coach',
      startedAt: at(day),
      endedAt: at(day) + minutes * 60_000,
      plannedMinutes: null,
      shots: 0,
    },
  ],
})
/**
 * Shared by questions and wrong items and not reset between tests, so ids are unique but no test
 * can count on a certain one.
 */
let ids = 0
const asked = (text: string, day: string, more: Partial<QaEntry> = {}): QaEntry => ({
  id: `q${++ids}`,
  text,
  at: at(day),
  kind: 'chat',
  ...more,
})
/**
 * Even an empty `kp` list counts as a stored diagnosis, which keeps `WrongCauses` from looking
 * into the report.
 */
const diagnosis = (kp: string[], cause = '', combo = '') => ({ kp, cause, combo, step: '', ver: 1 })
const wrong = (subject: string, more: Partial<WrongItem> = {}): WrongItem => ({
  id: `w${++ids}`,
  assignmentId: '',
  subject,
  question: '',
  questionText: '',
  reason: '',
  knowledgePoint: '',
  diagnosis: diagnosis([]),
  date: '2026-03-05',
  state: 'open',
  createdAt: 0,
  ...more,
})

/**
 * `work` follows `assignments` unless a case gives its own, so time and subjects are found without
 * listing the records twice.
 */
const review = (records: Partial<WeekRecords>) =>
  buildWeeklyReview({
    day: TODAY,
    work: records.assignments ?? [],
    assignments: [],
    questions: [],
    wrongItems: [],
    usage: undefined,
    types: effectiveAssignTypes([]),
    ...records,
  })

it('says of each thing that there was none', () => {
  // 2026-03-02 is one day before the week begins, so this work, its 40 minutes and the question of
  // that day must all drop out. The quiz entry lies within the week but is not counted as a
  // question.
  const old = homework('2026-03-02', '数学', 'paper', worked('2026-03-02', 40))
  const records = {
    assignments: [old],
    questions: [asked('为什么？', '2026-03-02'), asked('因为……', '2026-03-05', { kind: 'quiz' })],
    wrongItems: [wrong('数学', { date: '2026-03-02', state: 'mastered' })],
    usage: { calls: 0, tokens: 0, cost: 0 },
  }
  expect(review(records)).toBe(
    [
      '【作业数量】近 7 天没有登记作业。',
      '【作业时长】近 7 天没有记录到写作业计时。',
      '【作业提问】近 7 天没有提问记录。',
      '【错题情况】近 7 天没有新增错题，错题库里也没有需要复盘的题。',
      '【Token消耗】近 7 天累计调用 0 次，消耗 0 Tokens，约 0.00 元。',
    ].join('\n\n'),
  )
  // Of these three only the open ones wait for review, hence 2.
  const older = ['open', 'open', 'ignored'].map((state) =>
    wrong('数学', { date: '2026-03-02', state: state as WrongItem['state'] }),
  )
  expect(review({ wrongItems: older })).toContain(
    '【错题情况】近 7 天没有新增错题，还有 2 道以前的错题待复习。',
  )
  // Nobody has looked for mistakes in what a type of the family's own holds.
  const own = { ...homework('2026-03-08', '数学', 'paper_2'), images: { before: [], after: ['1.jpg'] } }
  expect(review({ assignments: [own] })).not.toContain('错题')
  // Two photos were handed in and the report covers one, so the paper counts as not checked
  // through.
  const half = {
    ...homework('2026-03-08', '数学'),
    images: { before: [], after: ['1.jpg', '2.jpg'] },
    board: { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: ['1.jpg'] },
  }
  expect(review({ assignments: [half] })).toContain('还没有找到错题，但有 1 份没有检查完')
  expect(review({ assignments: [half], wrongItems: [wrong('数学')] })).toContain(
    '数学 1 道（已掌握 0 道）。有 1 份作业还没有检查完。',
  )
  expect(review({})).toMatch(/【Token消耗】暂时读不到本机用量台账。$/)
})

it('tells a week with everything in it', () => {
  // The first day of the week still counts. The physics work below was set on 2026-02-20 but done
  // on 2026-03-04: it adds 25 minutes and no assignment. The poem's 0.4 minutes vanish in
  // rounding, both from the total of 75 and as a subject.
  const math = homework('2026-03-03', '数学', 'paper_2', worked('2026-03-03', 50))
  const older = homework('2026-02-20', '物理', 'paper', worked('2026-03-04', 25))
  const poem = homework('2026-03-08', '语文', 'recite', worked('2026-03-08', 0.4))
  const assignments = [math, homework(TODAY, '数学'), poem, older]
  const records = {
    assignments,
    questions: [
      asked('这道题怎么做？', '2026-03-03', { assignmentId: math.id }),
      asked('第一步从哪里开始', '2026-03-04', { assignmentId: math.id }),
      asked('浮力的公式是什么', '2026-03-04', { assignmentId: older.id }),
      asked('世界真大呀', TODAY),
    ],
    wrongItems: [
      wrong('数学', { diagnosis: diagnosis(['勾股定理', '实数比较'], '漏写单位'), state: 'mastered' }),
      wrong('数学', { diagnosis: diagnosis(['勾股定理']) }),
      wrong('物理', { knowledgePoint: '浮力' }),
      wrong('英语', { diagnosis: diagnosis([], '粗心大意') }),
    ],
    usage: { calls: 128, tokens: 1_234_567, cost: 3.456 },
  }
  // Equal counts don't keep the order of the input: 浮力 comes second in the focus although 实数比较 is
  // met earlier. The cause 粗心大意 is too vague to be named, so English has neither points nor cause.
  expect(review(records)).toBe(
    [
      '【作业数量】近 7 天共登记 3 份作业。数学 2 份、语文 1 份；按类型：试卷/练习 2 份、背诵 1 份。',
      '【作业时长】累计写作业 75 分钟（约 1 小时 15 分）。数学 50 分钟、物理 25 分钟。',
      '【作业提问】累计提问 4 次。数学 2 次、未关联作业 1 次、物理 1 次。从问法看，以 解题思路与方法 2 次、概念与原理 1 次 为主；结合近 7 天错题，勾股定理、浮力 值得重点关注，可能是本周主要疑问点。',
      '【错题情况】近 7 天共 4 道错题，其中通过错题库复盘已掌握 1 道，还有 3 道待复习。数学 2 道（已掌握 1 道）、物理 1 道（已掌握 0 道）、英语 1 道（已掌握 0 道）。',
      '数学这一科共 2 道错题，错题集中在 勾股定理 2 道、实数比较 1 道 这几个具体知识点上；错因以 漏写单位 1 道 为主。建议先把 勾股定理 回炉，再做两道同类题验证。',
      '物理这一科共 1 道错题，错题集中在 浮力 1 道 这几个具体知识点上；错因暂未细分到具体步骤。建议先把 浮力 回炉，再做两道同类题验证。',
      '英语这一科共 1 道错题，这 1 道错题暂未细分到具体知识点，错因也暂未细分到具体步骤；重新做一次作后检查，就能看到具体涉及的定理、公式和判定方法。建议把这几道错题按作业顺序重做一遍，再对照讲评看看卡在哪一步。',
      '【Token消耗】近 7 天累计调用 128 次，消耗 1,234,567 Tokens，约 3.46 元。',
    ].join('\n\n'),
  )
})

it('asks to go over open mistakes only', () => {
  const [mastered, ignored] = (['mastered', 'ignored'] as const).map((state) =>
    wrong('数学', { state, diagnosis: diagnosis([state === 'ignored' ? '无理数的定义' : '勾股定理']) }),
  )
  const about = (...items: WrongItem[]) => review({ wrongItems: [mastered!, ignored!, ...items] })
  // The line break right after the cause shows that no advice follows when nothing is open.
  expect(about()).toMatch(
    /共 1 道错题，[^]*已掌握 1 道，还有 0 道待复习。[^]*有 1 道孩子标成了不用复习，没有算在里面。[^]*错因暂未细分到具体步骤。\n/,
  )
  expect(about()).not.toContain('无理数')
  expect(review({ wrongItems: [ignored!] })).toContain('没有新增错题，错题库里也没有需要复盘的题。有 1 道')
  expect(about(wrong('数学'))).toContain('还有 1 道待复习')
  // One of two counted items is open, so the advice gives the number instead of speaking of them
  // all.
  expect(about(wrong('数学'))).toContain('建议把待复习的 1 道按作业顺序重做一遍')
  // 勾股定理 belongs to the mastered item and must not be what the advice picks.
  expect(about(wrong('数学', { diagnosis: diagnosis(['实数比较']) }))).toContain('建议先把 实数比较 回炉')
})

test.each([
  [
    ['这道题怎么做'],
    [wrong('数学')],
    '数学是提问最集中的科目，可能是本周主要疑问点（本周错题暂未细分到具体知识点）。',
  ],
  [['这道题怎么做'], [], '数学是提问最集中的科目，可能是本周主要疑问点。'],
  [[], [wrong('数学')], '为主；本周错题暂未细分到具体知识点。'],
  [[], [], '为主。'],
])('without known points, questions about homework %j say where it was hard', (about, wrongItems, end) => {
  const math = homework(TODAY, '数学')
  // Each text is asked twice, so 数学 leads with 2 against the 1 question without homework. With no
  // such text the unlinked question leads, and no subject may be named.
  const questions = [
    asked('世界真大呀', TODAY),
    ...about.flatMap((text) => [1, 2].map(() => asked(text, TODAY, { assignmentId: math.id }))),
  ]
  // The paragraph on questions is third, after those on number and time.
  const paragraph = review({ assignments: [math], questions, wrongItems }).split('\n\n')[2]
  expect(paragraph?.endsWith(end)).toBe(true)
})

const report = `<h2 data-no="1" data-verdict="bad">第 1 题：比较大小</h2>
<p>知识点诊断：知识点=实数比较、估算｜错因=平方后忘了符号</p>`
/**
 * In this outline 复习 is a mere heading and gets dropped, and what follows a colon is cut off.
 */
const lecture = homework('2026-03-05', '数学', 'paper', {
  board: {
    lectureReport: report,
    knowledgeMap: '# 复习\n- 勾股定理：直角三角形\n  - 勾股定理的逆定理\n- 数轴',
  },
})
/**
 * Stands for an item stored without a diagnosis; typed `never` so that it fits the required field.
 */
const none = undefined as never

// The cases follow the order in which `pointsOf` falls back. Three points and their combination
// make four, and the cut to three loses the combination; with two points it fits. A diagnosis or
// report gives up to three, the graph and the outline up to two, the outline's longest first.
test.each<[string, Partial<WrongItem>, string[]]>([
  [
    'its diagnosis',
    { diagnosis: diagnosis(['直角', '斜边', '面积'], '', '直角＋面积') },
    ['直角', '斜边', '面积'],
  ],
  [
    'a diagnosis with two points',
    { diagnosis: diagnosis(['直角', '斜边'], '', '直角＋斜边') },
    ['直角', '斜边', '直角＋斜边'],
  ],
  ['the report', { question: '第1题', diagnosis: none }, ['实数比较', '估算']],
  [
    'its cause graph',
    { knowledgePoint: '综合练习', graph: [{ kp: '相似' }, null, { kp: '全等' }] },
    ['相似', '全等'],
  ],
  ['the outline', { questionText: '用勾股定理的逆定理判断' }, ['勾股定理的逆定理', '勾股定理']],
  ['nothing', { knowledgePoint: '综合练习' }, []],
])('a wrong item has its points from %s', (_, more, points) => {
  const item = wrong('数学', { assignmentId: lecture.id, ...more })
  expect(new WrongCauses([lecture]).pointsOf(item)).toEqual(points)
})

it('knows real points from papers and chapters, and leaves their names whole', () => {
  // Each of these comes close to a word that marks a paper or chapter, such as 综合, 模拟 or 单元, and
  // must still pass.
  const real = [
    '社会主义核心价值观',
    '综合国力',
    '段落大意',
    '篇章结构',
    '模拟保护色的形成过程',
    '单元音的发音',
  ]
  const long = 'have been to与have gone to的区别'
  const points = (kp: string) => new WrongCauses([]).pointsOf(wrong('英语', { diagnosis: diagnosis([kp]) }))
  for (const kp of [...real, long]) expect(points(kp)).toEqual([kp])
  for (const kp of ['综合练习', '模拟卷一', '八年级上册', '第三单元', '核心知识点', '基础篇'])
    expect(points(kp), kp).toEqual([])
  // The paragraph counts the labels anew under a length limit of its own, so the long name is
  // checked there as well.
  expect(review({ wrongItems: [wrong('英语', { diagnosis: diagnosis([long]) })] })).toContain(`${long} 1 道`)
})

it('counts a point once, however a marking spells it', () => {
  // The first two differ by a space only and must merge into 2, while the bars and the asterisk of
  // the others have to survive.
  const kp = ['100以内的进位加法', '100 以内的进位加法', '|x|=3 的解', '3*4 的口诀']
  const wrongItems = kp.map((one) => wrong('数学', { diagnosis: diagnosis([one]) }))
  expect(review({ wrongItems })).toContain('100以内的进位加法 2 道、|x|=3 的解 1 道、3*4 的口诀 1 道')
})

it('names causes only where they tell something', () => {
  const causes = new WrongCauses([lecture])
  const cause = (more: Partial<WrongItem>) =>
    causes.causeOf(wrong('数学', { assignmentId: lecture.id, ...more }))
  // The spaces in "第 1 题" don't matter: both sides are compared without any, and the cause then
  // comes from the report's section.
  expect(cause({ question: '第 1 题', diagnosis: none })).toBe('平方后忘了符号')
  expect(cause({ diagnosis: diagnosis([], '掌握不牢') })).toBe('')
})

it('counts minutes and sorts questions', () => {
  // The hours are added from 60 minutes on, even when no minutes are left over.
  expect([59, 60, 75].map(minutesText)).toEqual([
    '59 分钟',
    '60 分钟（约 1 小时 0 分）',
    '75 分钟（约 1 小时 15 分）',
  ])
  // 凭什么对吗 also holds the 对吗 of an answer check, but asking for the reason takes precedence.
  expect(['凭什么对吗', '我这样写对吗', '没听懂', '好难'].map(questionCategory)).toEqual([
    '概念与原理',
    '答案核对',
    '重复讲解',
    '其他疑问',
  ])
})

// The published examples of the 32-bit FNV-1a hash.
test.each([
  ['', 0x811c9dc5],
  ['a', 0xe40c292c],
  ['foobar', 0xbf9cf968],
])('the mark of "%s"', (text, hash) => expect(hashText36(text)).toBe(hash.toString(36)))
