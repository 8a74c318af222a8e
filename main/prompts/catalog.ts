import { QUIZ_MIN_SUMMARY_CHARS, QUIZ_PASS_MARK, QUIZ_QUESTIONS } from '../../common/assignment/quizRules'
import type { PromptDef } from '../../common/records/prompt'
import {
  CONTINUE_PROMPT,
  DEEP_TUTOR_PROMPT,
  IMAGE_NOTE_FRESH,
  IMAGE_NOTE_REUSED,
  IMAGE_TRANSCRIBE_PROMPT,
  SOCRATIC_TUTOR_PROMPT,
} from './texts/chat'
import {
  ASSIGNMENT_CHECK_COPY_PROMPT,
  ASSIGNMENT_CHECK_ESSAY_PROMPT,
  ASSIGNMENT_CHECK_GENERIC_PROMPT,
} from './texts/check'
import { COMPANION_PROGRESS_PROMPT, COMPANION_TUTOR_PROMPT } from './texts/companion'
import { REVIEW_ASK_GIST_PROMPT, REVIEW_QUIZ_GIST_PROMPT } from './texts/gists'
import {
  ASSIGNMENT_MAP_DETAILED_PROMPT,
  ASSIGNMENT_MAP_PROMPT,
  ASSIGNMENT_PREVIEW_BRIEF_PROMPT,
  ASSIGNMENT_PREVIEW_DETAILED_PROMPT,
  KB_MERGE_PROMPT,
} from './texts/knowledge'
import { ASSIGNMENT_LECTURE_PROMPT, buildLecturePagePrompt } from './texts/lecture'
import { LECTURE_SUBJECT_DEFS, type LectureSubject } from './texts/lectureSubjects'
import {
  ASSIGNMENT_PRACTICE_CLOZE_PROMPT,
  ASSIGNMENT_PRACTICE_FLASH_PROMPT,
  ASSIGNMENT_PRACTICE_MAP_CLOZE_PROMPT,
  ASSIGNMENT_PRACTICE_MAP_FLASH_PROMPT,
  ASSIGNMENT_PRACTICE_MAP_QUIZ_PROMPT,
  ASSIGNMENT_PRACTICE_QUIZ_PROMPT,
} from './texts/practice'
import {
  QUIZ_ASK_PROMPT,
  QUIZ_JUDGE_PROMPT,
  QUIZ_RECITE_PROMPT,
  QUIZ_SUMMARIZE_PROMPT,
  QUIZ_WRAP_PROMPT,
} from './texts/quiz'
import { RECITE_AI_EDIT_PROMPT, RECITE_CORES_PROMPT } from './texts/recite'
import {
  ASSIGNMENT_CLASSIFY_PROMPT,
  ASSIGNMENT_TRANSCRIBE_PROMPT,
  ASSIGNMENT_VOICE_PARSE_PROMPT,
  RECITE_TRANSCRIBE_PROMPT,
} from './texts/registration'
import { REPORT_ANALYST_PROMPT } from './texts/report'
import { ASSIGNMENT_TUTOR_PROMPT, ASSIGNMENT_TUTOR_WRONG_PROMPT } from './texts/tutorScript'

const LECTURE_PAGE_CONTRACT =
  '必须输出 ```html 代码块（只含逐题 <h2 data-no data-verdict> 小节，不写鼓励卡 / 总览 / 下一步）。'

function lectureEntry<Key extends string>({
  key,
  id,
  name,
  label,
}: LectureSubject<Key>): PromptDef<LectureSubject<Key>['id']> {
  return {
    id,
    label,
    group: '作后讲评 · 按科目',
    desc: `第 95 批：${name}作业的逐页讲评口径。与通用档共用「解题思路说清楚说全 / 候选清单数量一致 / 存疑不判错」等硬约束，尾部这一节是本科专属条款，可单独改；改坏只影响这一科。`,
    formatContract: LECTURE_PAGE_CONTRACT,
    default: buildLecturePagePrompt(key),
  }
}

/** Keeps their ids in the type. */
const prompts = <Id extends string>(...list: PromptDef<Id>[]): readonly PromptDef<Id>[] => list

/** Every prompt that the user may change, in the order of the settings dialog. */
export const PROMPT_DEFS = prompts(
  {
    id: 'chat.tutor',
    label: '主对话 · 辅导老师人设',
    group: '对话',
    desc: '主对话框每条消息的人设与规则（含结构化输出约定）。',
    default: SOCRATIC_TUTOR_PROMPT,
  },
  {
    id: 'chat.imageNote.fresh',
    label: '图片说明 · 新图',
    group: '对话',
    desc: '本轮新发图时，拼在图片之后、学生提问之前的一句说明。',
    default: IMAGE_NOTE_FRESH,
  },
  {
    id: 'chat.imageNote.reused',
    label: '图片说明 · 旧图',
    group: '对话',
    desc: '沿用之前题图时的说明（点明"本轮没发新图"）。',
    default: IMAGE_NOTE_REUSED,
  },
  {
    id: 'chat.continue',
    label: '继续生成指令',
    group: '对话',
    desc: '输出被截断后点「继续生成」时发的指令。',
    default: CONTINUE_PROMPT,
  },
  {
    id: 'chat.deepTranscribe',
    label: '深度推理 · 读图转写',
    group: '对话',
    desc: '深度重答带图轮次时，先用它把图转成文字。',
    default: IMAGE_TRANSCRIBE_PROMPT,
  },
  {
    id: 'chat.deepTutor',
    label: '深度推理 · 讲解',
    group: '对话',
    desc: '点「用深度推理再回答一次」时的讲解人设。',
    default: DEEP_TUTOR_PROMPT,
  },
  {
    id: 'assignment.classify',
    label: '作业登记 · 照片分类',
    group: '作业分析',
    desc: '把一批照片按科目/类型归组、建作业卡片。',
    formatContract: '必须只输出 JSON（程序据此建卡片）。改坏会导致建卡失败。',
    default: ASSIGNMENT_CLASSIFY_PROMPT,
  },
  {
    id: 'assignment.transcribe',
    label: '识别作业内容 · 转写',
    group: '作业分析',
    desc: '把作业照片逐题转成文字（后面图谱/教案/考点三类生成都基于它）。',
    default: ASSIGNMENT_TRANSCRIBE_PROMPT,
  },
  {
    id: 'assignment.transcribeRecite',
    label: '背诵登记 · 识别照片内容',
    group: '作业分析',
    desc: '把要背的照片整理成背诵稿：印刷正文只取正文忽略手写，手抄照片提取手写；不输出插图和页码描述。',
    default: RECITE_TRANSCRIBE_PROMPT,
  },
  {
    id: 'assignment.voiceParse',
    label: '作业登记 · 一句话解析',
    group: '作业分析',
    desc: '登记作业时，从学生说的、打的或班级群里贴来的作业内容读出科目、类型和标题，填进登记表单。',
    formatContract: '必须只输出 JSON（程序据此填表单）。改坏会导致表单填不出东西。',
    default: ASSIGNMENT_VOICE_PARSE_PROMPT,
  },
  {
    id: 'assignment.map',
    label: '生成思维导图',
    group: '作业分析',
    desc: '由转写正文生成作业总结 + 知识点思维导图。「知识大纲」页内第一格。"节点 ≤100"这个上限就在这条里，可直接改。',
    formatContract: '必须输出 ```markmap 代码块（程序从中解析图谱）。',
    default: ASSIGNMENT_MAP_PROMPT,
  },
  {
    id: 'assignment.mapDetailed',
    label: '生成思维导图 · 详尽版（已下架）',
    group: '作业分析',
    desc: '【已下架·保留兼容】原详尽版图谱：含知识穿透（可穿到前置年级），要求分层分类、至少三层。"节点 ≤600"这个上限就在这条里。2026-11-26 第 129 批起生成入口恒关，改名只为不占用目录条数。',
    formatContract: '必须输出 ```markmap 代码块（程序从中解析图谱）。',
    default: ASSIGNMENT_MAP_DETAILED_PROMPT,
  },
  {
    id: 'assignment.lecture',
    label: '生成作后检查报告（整份文本·旧）',
    group: '作业分析',
    desc: '【已弃用】原"整份转写文本 → 整份报告"的讲评提示词。2026-10-23 起讲评改为逐页传图（assignment.lecturePage + assignment.lectureWrap），这条保留仅供对照，程序不再调用。',
    formatContract: '必须输出 ```html 代码块（程序从中解析讲评报告）。',
    default: ASSIGNMENT_LECTURE_PROMPT,
  },
  {
    id: 'assignment.lecturePage',
    label: '作后检查 · 逐页讲评（传图）',
    group: '作业分析',
    desc: '2026-10-23 新增：每次喂**一张**作答照片，视觉模型亲眼看到手写作答与勾叉，产出这一页的「逐题讲评」小节（data-no/data-verdict）。多页并行、各页独立，拼起来就是整份报告。2026-10-26 改口径：**判对的题只给「正确答案 + 一行解题思路」**，全套详解只给判错 / 未作答 / 看不清的题（省输出 token）——但每一道题都仍要有自己的小节标题，左侧题号导航靠它。2026-11-11 第 77 批：错题多一行「知识点诊断：知识点=…｜组合=…｜错步=…｜错因=…」，家长端学情分析据此输出具体定律/公式/判定方法，拿不准就如实写「暂未细分到具体知识点」，不许写「综合运用」粗词。',
    formatContract: LECTURE_PAGE_CONTRACT,
    default: buildLecturePagePrompt(''),
  },
  ...LECTURE_SUBJECT_DEFS.map(lectureEntry),
  {
    id: 'assignment.checkCopy',
    label: '作后检查 · 抄写整体检查（传图）',
    group: '作业分析',
    desc: '2026-11-06 第十八批：抄写类不再按试卷逐题讲评，改对整页抄写内容查错别字 / 漏项 / 书写规范，输出检查总结与评价。报告末尾的 data-err 清单会被收集进作业的 copyErrors（归纳总结页「错点跟踪」罗列的就是它，不进错题库）。',
    formatContract:
      '必须输出 ```html 代码块，末尾带 <ul data-copy-errors>（每处错误一条 <li data-err>，无错误也要输出空清单）。',
    default: ASSIGNMENT_CHECK_COPY_PROMPT,
  },
  {
    id: 'assignment.checkEssay',
    label: '作后检查 · 作文整体评价（传图）',
    group: '作业分析',
    desc: '2026-11-06 第十八批：作文类不再按试卷逐题讲评，改整体评价（倾向正向，先说亮点；错字 / 病句 / 主题偏离等明显错误必须指出）。',
    formatContract: '必须输出 ```html 代码块（程序从中解析检查报告）。',
    default: ASSIGNMENT_CHECK_ESSAY_PROMPT,
  },
  {
    id: 'assignment.checkGeneric',
    label: '作后检查 · 通用整体评价（传图）',
    group: '作业分析',
    desc: '2026-11-06 第十八批：背诵 / 阅读 / 预习 / 其他类不再按试卷逐题讲评，改对上传图片内容做整体检查评价（完成情况、亮点、明显问题）。自定义类型也走这一条。',
    formatContract: '必须输出 ```html 代码块（程序从中解析检查报告）。',
    default: ASSIGNMENT_CHECK_GENERIC_PROMPT,
  },
  {
    id: 'assignment.previewBrief',
    label: '生成知识清单',
    group: '作业分析',
    desc: '做作业之前的知识点清单（作业概述 + 相关知识两块；罗列这份作业涉及的全部知识点，每条一句讲清，卡片内再补一行考点、一行易错）。2026-11-26 第 134 批：只输出 h2/p/ul/li/strong/span 语义骨架、不写任何 CSS，外观由程序里的固定样式表统一绘制（知识点名称加粗 + 彩色序号标签），每次生成长一个样。第 135 批：考点 / 易错用 kb-exam / kb-trap 两个 class，行首小标题由固定样式表画、模型只写内容，没有就整行省略。第 136 批：不显示「知识点」三字徽标，两个行首小标题改黑色加粗无底色、行底色保留。第 137 批：行首小标题统一改成两字「易错」，知识点名称后不再写中文冒号。试卷练习类不给答案。',
    formatContract:
      '必须输出 ```html 代码块（程序从中解析知识清单）；禁止 style 标签 / 行内样式 / 自写编号，标签名与板块顺序不许改；考点 / 易错用 kb-exam / kb-trap 两个 class，只写内容不写标签名。',
    default: ASSIGNMENT_PREVIEW_BRIEF_PROMPT,
  },
  {
    id: 'assignment.previewDetailed',
    label: '生成知识清单 · 详尽版（已下架）',
    group: '作业分析',
    desc: '【已下架·保留兼容】原详尽版知识清单：含前置知识穿透。试卷练习类不给答案。2026-11-26 第 129 批起生成入口恒关，改名只为不占用目录条数。',
    formatContract: '必须输出 ```html 代码块（程序从中解析知识清单）。',
    default: ASSIGNMENT_PREVIEW_DETAILED_PROMPT,
  },
  {
    id: 'assignment.practiceFlash',
    label: '边学边练 · 闪卡速记',
    group: '作业分析',
    desc: '「边学边练工作台」三次请求里的第 1 次：只出闪卡（正面提问 / 背面详解，点击卡片翻面），至少 12 张、覆盖清单里每个知识点。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_FLASH_PROMPT,
  },
  {
    id: 'assignment.practiceCloze',
    label: '边学边练 · 遮罩回忆',
    group: '作业分析',
    desc: '第 2 次：只出遮罩回忆（一个空一个灰色遮罩，点击才看答案），至少 4 组 15 个空。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_CLOZE_PROMPT,
  },
  {
    id: 'assignment.practiceQuiz',
    label: '边学边练 · 自测练习',
    group: '作业分析',
    desc: '第 3 次：只出自测题（选择 / 填空 / 简答混合），至少 4 组 15 题；答案写在 data-answer 里由页面盖住，学生纸上做完后点开核对再自评。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_QUIZ_PROMPT,
  },
  {
    id: 'assignment.practiceMapFlash',
    label: '边学边练 · 知识大纲 · 闪卡速记',
    group: '作业分析',
    desc: '「知识大纲」页的边学边练第 1 次：只出闪卡，侧重基础知识点（概念/定理/公式/符号）的记忆与理解，更基础更简单。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_MAP_FLASH_PROMPT,
  },
  {
    id: 'assignment.practiceMapCloze',
    label: '边学边练 · 知识大纲 · 遮罩回忆',
    group: '作业分析',
    desc: '「知识大纲」页第 2 次：只出遮罩回忆，侧重基础概念的回忆，更基础更简单。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_MAP_CLOZE_PROMPT,
  },
  {
    id: 'assignment.practiceMapQuiz',
    label: '边学边练 · 知识大纲 · 自测练习',
    group: '作业分析',
    desc: '「知识大纲」页第 3 次：只出自测题，侧重基础知识点识记，更基础更简单。',
    formatContract: '必须输出 ```html 代码块（程序从中解析这一个版块）。',
    default: ASSIGNMENT_PRACTICE_MAP_QUIZ_PROMPT,
  },
  {
    id: 'assignment.tutor',
    label: '生成讲课脚本（快讲/详讲）',
    group: '作业分析',
    desc: '基于已分析内容（知识图谱/知识清单的某版），以老师口吻生成"灌输式"讲课稿：结构由素材本身决定（图谱顺着"板块→知识点"、预习顺着小节顺序讲），不套固定"框架/核心/注意"三段式；不引入学生错题，只讲作业本身。无提问、无互动。',
    formatContract:
      '必须输出 { "segments": [ {"heading","text","node"} ] } 的 ```json 代码块（heading 取素材对应板块/节点名、node 原样照抄导图/预习里的节点文字，使讲稿与出处精确对应）。',
    default: ASSIGNMENT_TUTOR_PROMPT,
  },
  {
    id: 'assignment.tutorWrong',
    label: '生成讲课脚本（错点快讲）',
    group: '作业分析',
    desc: '基于**作后检查报告**生成"错点快讲"稿：只讲判定为 ❌做错 / ⬜未作答 / ❓看不清 的题，做对的题只在概述里一句带过；结尾必须讲「下一步先补哪里」。与"全篇详讲"的差别是**范围**而非时长。',
    formatContract:
      '必须输出 { "segments": [ {"heading","text"} ] } 的 ```json 代码块（heading **照抄报告里那一题的小节标题原文**，如"第 3 题"——界面靠它把报告滚到正在讲的那一题）。',
    default: ASSIGNMENT_TUTOR_WRONG_PROMPT,
  },
  {
    id: 'kb.merge',
    label: '知识库汇聚',
    group: '知识库',
    desc: '把一段时间多份作业的图谱合并成一张总图。',
    formatContract: '必须输出 ```markmap 代码块。',
    default: KB_MERGE_PROMPT,
  },
  {
    id: 'report.analyst',
    label: '学情报告 · 分析助手人设',
    group: '学情报告',
    desc: '家长在「问老师」那一栏提分析需求时的人设：**只解读系统已经算好的事实**，禁止自己重新数数；要图表时输出内联 SVG 的 ```html 块（沙箱禁止外链，引 CDN 图表库会是一片空白）。',
    formatContract:
      '要图表时必须输出 ```html 代码块，且块内**禁止任何外链**（含 http(s)://、<script src>、CDN 图表库）。',
    default: REPORT_ANALYST_PROMPT,
  },
  {
    id: 'companion.tutor',
    label: '作中陪伴 · 督导人设',
    group: '作中陪伴',
    desc: '作业写到一半的督导老师：先掌握作业的学科 / 类型 / 内容，按类型辅助完成——背诵类陪练测验、试卷类只给思路不给答案（与主对话的"判题要给结论"相反，故单独一条）。作业内容以外的问题不接。',
    default: COMPANION_TUTOR_PROMPT,
  },
  {
    id: 'companion.progress',
    label: '作中陪伴 · 进度分析',
    group: '作中陪伴',
    desc: '过程照片的进度分析（每隔 2 张看一次）：只用「视觉识题（仅内容提取）」读出学生此刻做到了第几题，结果贴在拍照记录那张照片的上方并语音播报。只该回「第N题」或「识别不出」。',
    formatContract:
      '只输出「第N题」（N 为题号数字）或「识别不出」四个字；不解题、不讲解、不输出 JSON / markdown。',
    default: COMPANION_PROGRESS_PROMPT,
  },
  {
    id: 'recite.cores',
    label: '背诵 · 挑核心词',
    group: '作业分析',
    desc: '从作业内容里认出要背的课文，并为背诵工作台的「遮词」档按**断句**（逗号 / 分号 / 句号）逐句挑一个核心词，必须原样取自原文，词序与断句序一一对应。打开背诵工作台时请求，找到课文以后随稿子缓存。',
    formatContract:
      '必须输出 { "paragraphs": [ {"cores": ["词1","词2"]} ] } 的 JSON；第 i 个 cores 对应第 i 段的断句序列。',
    default: RECITE_CORES_PROMPT,
  },
  {
    id: 'review.askGist',
    label: '归纳总结 · 提问要点',
    group: '作业分析',
    desc: '过程回顾里「主要问的是」那一截：把这份作业的全部提问归纳成一句要点（知识点 / 题型 / 卡住的步骤），不罗列问题原文。只在有提问时请求一次，结果按提问内容缓存在渲染层。',
    default: REVIEW_ASK_GIST_PROMPT,
  },
  {
    id: 'review.quizGist',
    label: '归纳总结 · 完成测验要点',
    group: '作业分析',
    desc: '过程回顾里「完成测验」独立段落（2026-11-05 第十四批）：把确认完成前的测验对话（背诵 / 归纳 / 答题 / 语音小结里学生说的话）归纳成两三句话。只在有测验对话时请求一次，结果按对话内容缓存在渲染层；拿不到时由代码按来源标注拼一句事实。',
    default: REVIEW_QUIZ_GIST_PROMPT,
  },
  {
    id: 'quiz.recite',
    label: '完成测验 · 背诵评价',
    group: '作业完成小测验',
    desc: '背诵类「确认已完成」的评价轮（2026-11-07 第二十八批）：只收学生背的一次内容，与作业内容做**大致语义比对**，忽略题号 / 页码 / 注释 / 订正这类不用背的冗余文字，不逐字硬判；给「匹配度评价 + 背诵内容评价」两句，之后由学生自己决定标记完成还是再背一次。',
    formatContract:
      '必须两行，分别以「匹配度评价：」「背诵内容评价：」开头（程序据此拆成两块显示）；⛔ 不许输出 [背全] / [还差] 硬判标记。',
    default: QUIZ_RECITE_PROMPT,
  },
  {
    id: 'quiz.summarize',
    label: '完成测验 · 归纳点评',
    group: '作业完成小测验',
    desc: `抄写 / 阅读 / 预习类「确认已完成」的归纳轮（背诵之外四类共用）：学生的归纳字数已由程序本地判过（≥${QUIZ_MIN_SUMMARY_CHARS} 字才进这一步），模型只点评说到没到点子，不替学生补讲漏掉的内容。`,
    default: QUIZ_SUMMARIZE_PROMPT,
  },
  {
    id: 'quiz.ask',
    label: '完成测验 · 出题（抄写）',
    group: '作业完成小测验',
    desc: `抄写类归纳通过后出 ${QUIZ_QUESTIONS} 道小题（互译 / 解释词义 / 接句等，按内容自适应），题干自包含、不含答案、尽量覆盖原文不同部分。`,
    formatContract:
      '必须输出 { "questions": ["…","…","…","…"] } 的 JSON（程序据此逐题作答；解析失败会按行兜底拆分）。',
    default: QUIZ_ASK_PROMPT,
  },
  {
    id: 'quiz.judge',
    label: '完成测验 · 判题',
    group: '作业完成小测验',
    desc: `抄写类逐题判分：给题面与学生答案，同义表述算对；答错先给正确答案再讲一句。答对 ≥${QUIZ_PASS_MARK} 才放行（硬门槛），不过关整轮重来。`,
    formatContract:
      '回复第一行行首必须是 [对] 或 [错]（程序据此判分并剥离标记）。学生还没有回答、只是想再听一遍题时写 [再问]：程序不判分，再问一遍。',
    default: QUIZ_JUDGE_PROMPT,
  },
  {
    id: 'quiz.wrap',
    label: '完成总结 · 小结点评',
    group: '作业完成小测验',
    desc: '试卷 / 作文类「确认已完成」后的语音小总结（2026-11-05 第十三批）：老师念固定提示语（试卷＝难度 / 没把握的题 / 知识点；作文＝主题 / 提纲 / 自评），学生想到什么说什么，模型只点评这段小结——不考试、不判分、不出标记。',
    default: QUIZ_WRAP_PROMPT,
  },
  {
    id: 'recite.aiEdit',
    label: 'AI 对话整理作业内容',
    group: '作业分析',
    desc: '学生口述一句，模型直接给出这一版该放进文本框的全文，一次替换掉大文本框。背诵工作台与全部类型的新建口述登记共用这一份：⛔ 不预设学生要哪一类内容，背诵给可背原文，作文 / 抄写 / 阅读 / 预习 / 其它给题目、范文、词句或要点。⛔ 新建登记里不要约束学生要什么内容：换课文 / 换科目 / 换语言（语文切英语）/ 换作业类型时按最新一句整体替换，不许因与旧稿不匹配而拒绝、追问或退回旧稿。⛔ 空稿时允许从零编写：报篇名就写全文、口述正文就整理成稿，并结合前几句对话累积。⛔ 只有明确是「整理当前这份稿子」的要求（去角标、只留标题等）才只改被点名那部分。',
    formatContract:
      '必须只输出 { "text": "…", "reply": "…" } 的 JSON（程序据此覆盖文本框并朗读回复）；text 恒不许为空串，解析失败时保留原稿，空稿时至少留学生这一句口述。',
    default: RECITE_AI_EDIT_PROMPT,
  },
)

/** Whoever names a prompt that doesn't exist would send an empty one. */
export type PromptId = (typeof PROMPT_DEFS)[number]['id']

export const PROMPT_DEFAULTS: ReadonlyMap<PromptId, string> = new Map(
  PROMPT_DEFS.map((prompt) => [prompt.id, prompt.default]),
)
