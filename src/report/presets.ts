/** The questions that are always at hand beside the report: the built-in ones, and those that the family added. */
import type { ReportPreset } from '../../common/records/settings'
import { WEEKLY_ASK_LINE } from '../../common/parent/weeklyAsk'

/**
 * Every question of one's own ends up in this group, whatever group it was stored with.
 */
export const CUSTOM_PRESET_GROUP = '我的问题'
export const MAX_CUSTOM_PRESETS = 12
/**
 * Counted in code points after trimming, so spaces around the text use up none of the 12.
 */
export const PRESET_LABEL_MAX = 12
export const PRESET_QUESTION_MAX = 300
/**
 * Must stay one of the days in PRESET_WINDOWS, since normalizePresetDays hands it out without
 * looking it up.
 */
export const DEFAULT_PRESET_DAYS = 30

/** How far back a question of one's own may look. */
export const PRESET_WINDOWS = [
  { days: 1, label: '今天' },
  { days: 7, label: '近 7 天' },
  { days: 30, label: '近 1 个月' },
  { days: 90, label: '近 3 个月' },
  { days: 180, label: '近半年' },
  { days: 0, label: '全部时间' },
] as const

/** The days are those whose records the facts hold; some look further back than the question, to compare. */
const BUILT_IN: [id: string, label: string, question: string, days: number, group: string][] = [
  ['today', '今天学得怎么样', '孩子今天学得怎么样？做了哪些作业、写了多久、有没有卡住的地方。', 1, '总览'],
  ['weekOverview', '这周学得怎么样', WEEKLY_ASK_LINE, 7, '总览'],
  ['month', '这月学得怎么样', '孩子这个月（最近 30 天）学得怎么样？整体状态、薄弱点有没有变化。', 30, '总览'],
  [
    'overviewHalf',
    '这半年学得怎么样',
    '孩子这半年（最近 180 天）学得怎么样？跟刚开学比，节奏和掌握度有什么变化，整体是在往上走还是原地踏步。',
    180,
    '总览',
  ],
  [
    'startTime',
    '今天几点开始做作业的',
    '今天几点开始做作业的？直接说几点几分；清单里没有今天的计时记录，就直说"今天没有计时记录，看不出几点开始的"。',
    1,
    '时间',
  ],
  [
    'endTime',
    '今天几点完成作业的',
    '今天几点完成作业的（最后一次收工是几点）？把今天写过的几段时间按顺序说出来。',
    1,
    '时间',
  ],
  [
    'slowestSubject',
    '哪一科作业用时最长',
    '哪一科作业用时最长？把各科用时从多到少排一下，并说说这科是不是花的力气和效果对得上。',
    30,
    '时间',
  ],
  [
    'dailyAvg',
    '最近一周平均每天做作业多长时间',
    '最近一周平均每天做作业多长时间？用清单里那个"平均每天"的数，再说说哪天最长、哪天没写。',
    7,
    '时间',
  ],
  ['recent7', '最近一周有什么变化', '最近一周有什么变化？跟之前比节奏是快了还是慢了。', 30, '时间'],
  ['recent30', '近一个月问了些什么', '近一个月孩子都问了些什么？反映出哪些地方没掌握？', 30, '时间'],
  ['subject', '各学科错题分布', '各学科的错题分布怎么样？哪一科最该先补？', 180, '学科'],
  [
    'subjectWork',
    '各学科投入对比',
    '这段时间各学科分别投入了多少（作业、生成、提问）？偏向是不是太明显？',
    180,
    '学科',
  ],
  [
    'subjectImprove',
    '哪一科进步最明显',
    '对比这段时间的错题与提问，哪一科进步最明显？是方法对了还是题目变简单了，值得继续巩固的是什么。',
    180,
    '学科',
  ],
  [
    'newWeak',
    '最近新冒出来的薄弱学科',
    '最近（近一个月）有没有新冒出来的薄弱学科或知识点？比一直弱的那几科更值得警惕，因为可能是新课没跟上。',
    90,
    '学科',
  ],
  ['progress', '最近两周有没有进步', '最近两周有没有进步？跟之前比，错题是变多还是变少？', 90, '错题'],
  ['repeat', '哪类题反复错', '哪一类题在反复错？把反复出现的错因归成几条。', 180, '错题'],
  ['oldDebt', '哪些错题一直没复习', '哪些错题拖得最久还没复习？按欠账天数从长到短列出来。', 0, '错题'],
  [
    'wrongType',
    '错因是没懂还是粗心',
    '把这段时间的错题按错因归类：有多少是"知识点没吃透"，有多少是"粗心/审题/计算跳步"？两类该用的办法完全不同。',
    180,
    '错题',
  ],
  [
    'kpCluster',
    '错题集中在哪几个知识点',
    '这些错题集中在哪几个知识点上？把它们拎出来排个序，复习就先攻这几个。',
    180,
    '错题',
  ],
  [
    'workLoad',
    '做了多少作业',
    '这段时间一共做了哪些作业、什么时候做的？量够不够、分布在哪些学科。',
    90,
    '作业',
  ],
  [
    'workRedo',
    '哪些内容重复生成过',
    '哪些内容被反复生成/重新生成过？是不是同一个地方一直不满意。',
    180,
    '作业',
  ],
  ['focus', '问题集中在哪里', '孩子的问题主要集中在哪些地方？按来源（哪个环节问的）说说。', 90, '问答'],
  [
    'askTrend',
    '提问习惯有什么变化',
    '这段时间提问的频次和话题有没有变化？是变被动了还是变主动了。',
    180,
    '问答',
  ],
  [
    'stuckType',
    '孩子最常卡在哪种环节',
    '孩子最常卡在哪种环节或题型上（比如计算、应用题、概念理解，还是"不敢问"）？每一种卡点的解法不一样。',
    90,
    '问答',
  ],
  ['week', '本周复习建议', '给我一份本周的复习建议：先补什么、按什么顺序。', 30, '建议'],
  [
    'plan',
    '下一步怎么学',
    '综合上面这些情况，给一份接下来两周的学习计划（先做什么、每周几次、怎么检查）。',
    180,
    '建议',
  ],
  [
    'parentHelp',
    '家长在家能帮孩子做点什么',
    '作为家长，我在家能帮孩子做点什么来补上这些薄弱点？要具体（比如怎么陪练、怎么检查、怎么鼓励），别给太笼统的建议。',
    90,
    '建议',
  ],
  [
    'examSprint',
    '考试前一周怎么高效冲刺',
    '如果一周后有一场考试，这一周怎么高效冲刺？先复习哪几块、每天怎么安排、哪些坑要提前提醒孩子。',
    30,
    '建议',
  ],
]

/**
 * The order here is the order of the list and, through presetGroups, of the groups. An id in it
 * can't be used by a question of one's own.
 */
export const PARENT_QUESTIONS: readonly ReportPreset[] = BUILT_IN.map(
  ([id, label, question, days, group]) => ({ id, label, question, days, group }),
)

/**
 * Tells apart ids made within the same millisecond. It starts again from 0 when the module is
 * loaded anew, and then the time in the id makes the difference.
 */
let made = 0
const newId = () => `cu_${Date.now().toString(36)}_${++made}`

/**
 * Array.from splits by code points, so a character made of two UTF-16 units is not cut in half.
 * Trimming comes first; a cut that falls just behind a space therefore leaves that space at the
 * end. Anything but a string becomes ''.
 */
const cut = (text: unknown, length: number): string =>
  typeof text === 'string' ? Array.from(text.trim()).slice(0, length).join('') : ''

/**
 * Compares strictly, so 14 and the string '7' both give 30. The ?? matters: 0 stands for all time
 * and has to survive, which || would turn into 30.
 */
export const normalizePresetDays = (days: unknown): number =>
  PRESET_WINDOWS.find((choice) => choice.days === days)?.days ?? DEFAULT_PRESET_DAYS

/** A question of one's own as it is kept; nothing when its title or its text is missing. */
export function normalizeCustomPreset(given: Partial<ReportPreset> | null): ReportPreset | undefined {
  const label = cut(given?.label, PRESET_LABEL_MAX)
  const question = cut(given?.question, PRESET_QUESTION_MAX)
  // Both are trimmed by now, so a title of nothing but spaces counts as missing too.
  if (!label || !question) return undefined
  const days = normalizePresetDays(given?.days)
  // cut gives '' for a missing or blank id, hence || and not ??. Such a question gets another id
  // on each call, so the result has to be kept if the id is to stay the same.
  return { id: cut(given?.id, Infinity) || newId(), label, question, days, group: CUSTOM_PRESET_GROUP }
}

/** The built-in questions, and behind them those of one's own that have an id for themselves. */
export function mergePresets(custom: unknown): ReportPreset[] {
  // A copy, because the push below would otherwise add to the list shared by the whole program.
  const all = [...PARENT_QUESTIONS]
  // What isn't an array counts as no questions at all. The cast checks nothing;
  // normalizeCustomPreset looks at each field itself and copes with null.
  for (const given of Array.isArray(custom) ? (custom as ReportPreset[]) : []) {
    const preset = normalizeCustomPreset(given)
    // Looks through the own questions already added as well as the built-in ones, so the first
    // with an id wins and a built-in one is never replaced. Ids are compared after trimming: ' a '
    // and 'a' are the same.
    if (preset && !all.some(({ id }) => id === preset.id)) all.push(preset)
  }
  return all
}

/**
 * A Set keeps the order of first appearance, so after mergePresets the group of one's own comes
 * last, and is absent when there are no such questions.
 */
export const presetGroups = (presets: readonly ReportPreset[]): string[] => [
  ...new Set(presets.map(({ group }) => group)),
]
