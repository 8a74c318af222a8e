// The homework of the sample week. Today stands first, and `day` counts back from it.
import type { Assignment, StudyStatus } from '../../common/records/assignment'
import type { TypeCode } from '../../common/assignment/types'
import { PAPERS, SHEETS, type Paper, type Sheet } from '../samples/exercises'

/**
 * One row of the table below. A row has a `paper` or a `sheet` or, like 'words', neither; no row
 * has both. 'words' is also the one row that sets `subject`, as it has no page to take it from.
 */
export interface Homework {
  /** Names the assignment for tests and pictures. */
  key: string
  /**
   * Whole days before today, 0 for today. Days 4 and 9 have no homework.
   */
  day: number
  /**
   * In the table, the rows of type 'paper' are the ones with a `paper`; the other types use a
   * `sheet` or nothing.
   */
  type: TypeCode
  /**
   * Differs in every row, even where two rows share a page, as 'recite' and 'recited' do.
   */
  title: string
  /** Registered by voice, so without photos. */
  told?: boolean
  /** Another subject than that of the page. */
  subject?: string
  requirement?: string
  /**
   * Several rows may share one: 'physics', 'density' and 'cylinder' all use `PAPERS.density`. A
   * row that needs a variation spreads the paper into a new object, as 'ladder' does to keep only
   * the second page, so that the shared one stays unchanged.
   */
  paper?: Paper
  sheet?: Sheet
  /** What has been made so far; nothing for a piece that was only registered. */
  made?: 'read' | 'board' | 'report'
  /** The outside service has marked the photos. */
  marked?: boolean
  /**
   * Left out in all of today's rows; every row from two days ago or earlier sets it.
   */
  study?: StudyStatus
  /**
   * Set only for 'preview', whose analysis failed and which therefore has no `made`.
   */
  analysis?: Assignment['analysisStatus']
}

/**
 * `as const` keeps each key as a literal type, and `satisfies` checks the rows against `Homework`
 * without widening them. With a plain `Homework[]` annotation, `HomeworkKey` would be any string.
 * Other code picks rows by key: the pupil's conversations and questions use 'math', 'ladder',
 * 'density' and 'recite', so renaming one of these has to be followed there.
 */
export const HOMEWORK = [
  {
    key: 'math',
    day: 0,
    type: 'paper',
    title: '勾股定理与实数单元练习第 1、2 页，做错的题要在旁边写出订正过程，明天数学课上讲评',
    requirement: '用黑色签字笔，保留计算过程',
    paper: PAPERS.pythagoras,
    made: 'report',
    marked: true,
  },
  {
    key: 'recite',
    day: 0,
    type: 'recite',
    title: '背诵《春》第 1～3 段',
    requirement: '明天早读抽背',
    sheet: SHEETS.spring,
    made: 'board',
  },
  { key: 'physics', day: 0, type: 'paper', title: '密度课后练习', paper: PAPERS.density, made: 'read' },
  {
    key: 'words',
    day: 0,
    type: 'copy',
    title: 'Unit 3 单词抄写，每个三遍',
    subject: '英语',
    requirement: '家长签字',
  },
  {
    key: 'preview',
    day: 0,
    type: 'preview',
    title: '预习 19.2 一次函数',
    sheet: SHEETS.functions,
    analysis: 'failed',
  },
  {
    key: 'english',
    day: 1,
    type: 'paper',
    title: 'Unit 3 语法练习',
    paper: PAPERS.english,
    made: 'report',
    marked: true,
    study: 'submitted',
  },
  {
    key: 'essay',
    day: 1,
    type: 'essay',
    title: '作文《那把伞》，不少于 600 字',
    sheet: SHEETS.essay,
    made: 'report',
    study: 'submitted',
  },
  {
    key: 'sprouts',
    day: 1,
    type: 'other',
    title: '绿豆发芽观察记录，连续三天',
    sheet: SHEETS.sprouts,
    made: 'board',
  },
  {
    key: 'reading',
    day: 2,
    type: 'paper',
    title: '《背影》课内阅读',
    paper: PAPERS.reading,
    made: 'report',
    marked: true,
    study: 'summarized',
  },
  {
    key: 'copied',
    day: 2,
    type: 'copy',
    title: '抄写 Unit 3 单词',
    sheet: SHEETS.words,
    made: 'report',
    study: 'submitted',
  },
  {
    key: 'density',
    day: 3,
    type: 'paper',
    title: '第六章 质量与密度 复习题',
    paper: PAPERS.density,
    made: 'report',
    study: 'submitted',
  },
  {
    key: 'notes',
    day: 3,
    type: 'reading',
    title: '《海底两万里》第三章，写阅读笔记',
    sheet: SHEETS.notes,
    made: 'report',
    study: 'submitted',
  },
  {
    key: 'ladder',
    day: 5,
    type: 'paper',
    title: '勾股定理随堂小测',
    paper: {
      ...PAPERS.pythagoras,
      title: '八年级数学 勾股定理 随堂小测',
      pages: [PAPERS.pythagoras.pages[1]!],
    },
    made: 'report',
    study: 'summarized',
  },
  {
    key: 'recited',
    day: 6,
    type: 'recite',
    title: '背诵《春》第 1 段',
    sheet: SHEETS.spring,
    made: 'board',
    study: 'submitted',
  },
  // Only seven days ago is last week on every weekday. Mathematics and English always have a second piece beside it.
  {
    key: 'ratio',
    day: 7,
    type: 'preview',
    title: '预习正比例函数',
    sheet: SHEETS.functions,
    told: true,
    made: 'board',
    study: 'submitted',
  },
  {
    key: 'requests',
    day: 7,
    type: 'paper',
    title: 'Unit 3 怎样请别人帮忙',
    paper: PAPERS.english,
    told: true,
    made: 'board',
    study: 'submitted',
  },
  {
    key: 'cylinder',
    day: 7,
    type: 'paper',
    title: '用量筒测石块的体积',
    paper: PAPERS.density,
    told: true,
    made: 'board',
    study: 'submitted',
  },
  {
    key: 'triangles',
    day: 8,
    type: 'paper',
    title: '勾股定理 第一课时',
    paper: PAPERS.pythagoras,
    told: true,
    made: 'board',
    study: 'submitted',
  },
  {
    key: 'dictation',
    day: 8,
    type: 'copy',
    title: '听写 Unit 3 单词',
    sheet: SHEETS.words,
    told: true,
    made: 'board',
    study: 'submitted',
  },
  {
    key: 'father',
    day: 10,
    type: 'paper',
    title: '《背影》预习单',
    paper: PAPERS.reading,
    told: true,
    made: 'board',
    study: 'submitted',
  },
] as const satisfies Homework[]

/**
 * The union of all keys above. It makes a misspelt key a compile error and gives each key its
 * place in the record of ids. Two rows with the same key would not be reported: the union would
 * hold it once, and the record has room for one id.
 */
export type HomeworkKey = (typeof HOMEWORK)[number]['key']
