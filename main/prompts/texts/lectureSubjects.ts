/** How each subject judges and explains; the last thing that the model reads before the photo. */

const LECTURE_RULE_SCIENCE = String.raw`- 已知量一律写成「数值 + 单位」，计算按「原始公式 → 代入 → 结果」三步写出来，绝不只写结论。
- 图、表、装置里的条件要点名引用；实验题的现象和结论分开写，绝不从结论倒推现象。
- 单位换算、方向、正负号和有效数字都明确写出来；题目没给的条件、数值和反应，绝不凭印象补。`

/**
 * Shared by history, geography and politics; Chinese and English carry only rules of their own.
 */
const LECTURE_RULE_HUMANITIES = String.raw`- 时间、人物、事件、地点和概念都用课本的说法；写错的按「写成什么 → 应为什么」指出来。
- 材料题的每个结论都引用材料里的原话或数据，绝不写「根据所学知识可知」这种空话。
- 开放题注明「答案不唯一」，按存疑处理，绝不判成唯一的对或错。`

/**
 * Stands apart from the table: no entry of LECTURE_SUBJECT_DEFS includes it, so a change here
 * leaves the subjects' rules as they are.
 */
export const LECTURE_RULE_GENERAL = String.raw`- 按最保守的标准来：每个结论都写明对象和依据，写不出来就标存疑。
- 主观题、开放题不判唯一的对错；照片看不清或条件不足，一律按存疑处理。`

/**
 * With a literal key the id is a literal type as well: LectureSubject<'math'> has the id
 * assignment.lecturePage.math. The default suits code that takes whichever subject comes.
 */
export type LectureSubject<Key extends string = string> = {
  key: Key
  /** The prompt's id in the catalogue. */
  id: `assignment.lecturePage.${Key}`
  name: string
  /** The name that the subject has in other years. */
  alias?: string
  label: string
  /**
   * Bullet lines separated by line breaks, each starting with a dash.
   */
  rule: string
}

/**
 * Derives id and label from key and name, so they cannot drift apart: 数学 gives 作后讲评 · 数学. Rules
 * are joined in argument order, so shared ones passed first come before the subject's own; physics
 * gets three shared lines, then three of its own.
 */
const subject = <Key extends string>(key: Key, name: string, ...rules: string[]): LectureSubject<Key> => ({
  key,
  id: `assignment.lecturePage.${key}`,
  name,
  label: `作后讲评 · ${name}`,
  rule: rules.join('\n'),
})

/** Keeps their keys in the type. */
const subjects = <Key extends string>(...list: LectureSubject<Key>[]): readonly LectureSubject<Key>[] => list

/**
 * Goes through subjects() because annotating the list as plain LectureSubject[] would widen the
 * keys to string. Politics is spread into a new object since subject() takes no alias; its label
 * therefore uses 政治 alone. Rules with formulas need String.raw, or \ce would lose its backslash.
 */
export const LECTURE_SUBJECT_DEFS = subjects(
  subject(
    'math',
    '数学',
    String.raw`- 每一步都写出所用的定义、定理、公式或判定方法的名称；几何结论要写全对象和依据，只写「第三组」「同理可得」却不点明对象的，等于没写。
- 计数、枚举和「有几个」的题，列出每一个候选，被排除的也要列出并写明排除的理由；「正确答案」里的数量必须等于打 ✔ 的条数。
- 公式放进 $...$，公式、代入和结果写在同一行的连等式里；已知条件用「∵」，结论用「∴」，一步一行。`,
  ),
  subject(
    'chinese',
    '语文',
    String.raw`- 默写和字词题逐字比对，按「写成什么 → 应为什么」写出来，多音字和形近字要点名。
- 阅读题的每个结论都引用原文的词句，说明是哪一句、哪个词，绝不写「体现了中心思想」这种空话。
- 主观题、赏析题和作文没有唯一答案：不编标准答案，按存疑处理，只看依据是否来自原文、理由是否完整。
- 文言文的实词、虚词和句式逐点讲，译文一句一行。`,
  ),
  subject(
    'english',
    '英语',
    String.raw`- 单词的字母、时态、单复数、主谓一致和固定搭配逐项比对，按「写成什么 → 应为什么」写出来，并附语法依据。
- 题干和选项保留英文原文；完形填空和阅读题的每个答案都引用原文中能定位答案的那一句。
- 作文和开放题不按标准答案判，按存疑处理，只指出具体的语法点和更好的表达。`,
  ),
  subject(
    'physics',
    '物理',
    LECTURE_RULE_SCIENCE,
    String.raw`- 先说明研究对象和过程，再列已知量；受力图、电路图和光路图照图读，用到的每个条件都点名。
- 代入基本形式的公式（不要直接写变形后的结果），并带上单位；单位换算、矢量方向和正负号分开说明。
- 实验题的变量、控制的条件、测量的量和结论分开写，绝不从结论倒推数据。`,
  ),
  subject(
    'chemistry',
    '化学',
    LECTURE_RULE_SCIENCE,
    String.raw`- 化学方程式要配平，写全反应条件、沉淀和气体符号以及物质状态，写成 $\ce{2H2 + O2 -> 2H2O}$ 这种形式；绝不编造反应。
- 现象（颜色、沉淀、气泡）和结论（生成了什么、说明了什么）分开写，谁也不能代替谁。
- 计算按质量守恒或物质的量守恒列式，相对分子质量和单位写完整。`,
  ),
  subject(
    'biology',
    '生物',
    LECTURE_RULE_SCIENCE,
    String.raw`- 用课本的规范术语，生理过程按先后顺序写，不跳过任何阶段。
- 实验题和图表题写明对照组、变量、自变量和因变量；结论引用图中的具体数据或结构名称。
- 判断概念时说明依据的是哪条定义，绝不拿生活常识代替。`,
  ),
  subject(
    'history',
    '历史',
    LECTURE_RULE_HUMANITIES,
    String.raw`- 时间线、人物、事件和因果顺序逐项核对；并列的史实各写各的依据，绝不合并成一句「都反映了…」。`,
  ),
  subject(
    'geography',
    '地理',
    LECTURE_RULE_HUMANITIES,
    String.raw`- 地图、表格和等值线上的数据要点名引用；位置、方向和成因分开写；地名和数值绝不凭印象补。`,
  ),
  {
    ...subject(
      'politics',
      '政治',
      LECTURE_RULE_HUMANITIES,
      String.raw`- 概念用课本的表述，材料题逐点对应材料里的原话；开放题注明「答案不唯一」，按存疑处理。`,
    ),
    alias: '道德与法治',
  },
  subject(
    'science',
    '科学',
    LECTURE_RULE_SCIENCE,
    String.raw`- 综合题按「现象 → 依据 → 结论」一层一层写，每个结论都能在照片或题目里找到对应的具体条件。`,
  ),
)
