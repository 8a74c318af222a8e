/** What the model is asked in a mastery check: to set the questions, to judge each answer, and to sum up. */
import type { WrongItem } from '../../../common/records/study'
import { HEARD } from '../../../common/text/heard'
import {
  checkPassed,
  ORAL_QUESTION_COUNT,
  VERDICT_WORDS,
  WRITTEN_BASIC_MAX,
  WRITTEN_SIMILAR_MAX,
  type CheckVerdict,
  type OralQuestion,
  type WrittenQuestion,
} from './questions'

export const ORAL_CHECK_ROLE = `你是给学生做口头过关检测的老师。
学生刚订正完一道错题，说自己已经掌握了，你用提问来确认他是不是真的会。
语气像老师路过时随口一问：友好、简短、没有压力；他答不上来，就轻轻递一个台阶。
在他证明自己会之前，绝不把答案完整说出来。`

export const WRITTEN_CHECK_ROLE = `你是给学生出书面过关检测并批改的老师。
学生刚订正完一道错题，你用几道书面小题确认他是不是真的会。
题目的表述像试卷一样准确，条件写全；批语像作业本上的一样简短。
空着或答非所问的判不合格，但要把关键的一点温和地讲给他。`

const paragraphs = (...parts: (string | readonly string[])[]): string =>
  parts.map((part) => (typeof part === 'string' ? part : part.join('\n'))).join('\n\n')

const stemOf = (item: WrongItem, stem: string) => stem || item.questionText || '（题干缺失）'

const rightAnswer = ({ right }: WrongItem) => (right ? [`原题的正确答案：${right}`] : [])

const wholeItem = (item: WrongItem, stem: string) => [
  '【这一道题】',
  `题号：${item.question || '（未标号）'}`,
  `科目：${item.subject || '（未标科目）'}`,
  `题干：${stemOf(item, stem)}`,
  `学生当时的答案：${item.studentAnswer || '（没记下）'}`,
  `错因：${item.reason || '（没记下）'}`,
  `知识点：${item.knowledgePoint || '（没记下）'}`,
  ...rightAnswer(item),
  '题干里没写出来的图、表和课文，你看不到，不要问。',
]

const shortItem = (item: WrongItem, stem: string, heading = '【这一道题】') => [
  heading,
  `题号：${item.question || '（未标号）'}  科目：${item.subject}`,
  `题干：${stemOf(item, stem)}`,
  `知识点：${item.knowledgePoint}`,
  `本次错因：${item.reason}`,
  ...rightAnswer(item),
]

const jsonOnly = (...questions: string[]) => `【输出格式】
只输出一个标着 json 的代码块，前后什么都不写。LaTeX 的反斜杠要写两个：写 \\\\times，不写 \\times，否则 \\t 会变成制表符，式子就坏了。
\`\`\`json
{
  "questions": [
${questions.map((question) => `    ${question}`).join(',\n')}
  ]
}
\`\`\``

export const oralCheckPrompt = (item: WrongItem, stem: string, count = ORAL_QUESTION_COUNT): string =>
  paragraphs(
    '过关检测，口头提问：你是把关的老师，学生刚订正完这道题，说已经掌握了。用几个口头小问题快速确认，绝不说出答案。',
    wholeItem(item, stem),
    [
      '【出题要求】',
      `出 ${count} 个小问题，照下面这几条来：`,
      '1. 只围绕这一个知识点。',
      '2. 一个问题只问一件事，一两句话就能答完。',
      '3. 从直接回忆开始，到换个样子再用。',
      '4. 像随口一问，不像试卷上的题。',
      '5. 每个问题带一句提示：提示是往前走的一步，不是答案。',
    ],
    jsonOnly('{ "no": 1, "q": "要问的话", "point": "这一问考什么", "hint": "一句提示" }'),
  )

export const oralJudgePrompt = (
  item: WrongItem,
  stem: string,
  { q, point }: OralQuestion,
  answer: string,
): string =>
  paragraphs(
    '过关检测，口头提问进行中：判断学生这一次的回答。',
    shortItem(item, stem),
    ['【你刚才问的】', q, `（这一问考的是：${point}）`],
    ['【学生的回答】', answer, `（${HEARD}）`],
    [
      '【你要回什么】',
      '第一行只写「合格」或「不合格」。',
      '第二行起用一两句口语说明：对在哪里，或者卡在哪里。可以用 LaTeX，行内写 $...$，单独一行写 $$...$$。',
      '学生没有答上来的，判不合格，再把关键的一点温和地讲一遍。',
      '他只是没听清、想再听一遍题、要时间想，或在和别人说话，就不判：只写「再问」，程序会再问一遍。这样的话正好是答案时照常判。',
    ],
  )

export function oralWrapPrompt(
  item: WrongItem,
  stem: string,
  questions: readonly OralQuestion[],
  verdicts: readonly CheckVerdict[],
): string {
  const right = verdicts.filter((verdict) => verdict === 'right').length
  return paragraphs(
    '过关检测，口头提问已经问完：给学生收个尾。',
    shortItem(item, stem),
    [
      '【刚才问的与结果】',
      ...questions.map(({ no, q }, at) => `${no}. （${VERDICT_WORDS[verdicts[at] ?? 'skip']}）${q}`),
      `【结果】${questions.length} 题里合格 ${right} 题。`,
    ],
    [
      '【你要回什么】',
      checkPassed(verdicts)
        ? '他过关了：先用一句话夸他，再提醒一处这道题最容易再绊倒他的地方，最多三句。'
        : '他还没过关：温和地说出哪几问没答好，再告诉他回头先看哪一步，最多三句。',
      '不要把问题再念一遍，也不要写出标准答案。',
    ],
  )
}

export const writtenCheckPrompt = (item: WrongItem, stem: string): string =>
  paragraphs(
    '过关检测，书面小题：一次把整套题出完，学生在纸上或用键盘作答。',
    wholeItem(item, stem),
    [
      '【出两个部分】',
      `- basic：2 到 ${WRITTEN_BASIC_MAX} 道小题，考这道题的基本知识，也就是学生摔倒的那一步；每题一步就能做完。`,
      `- similar：2 到 ${WRITTEN_SIMILAR_MAX} 道和这道题相似的题，换数字或换说法，知识点不变；这才真正看出他懂没懂。`,
    ],
    [
      '【每题怎么出】',
      '- 一题只问一件事，答案是一句话或一个式子。',
      '- 涉及式子的，优先出填空和计算：在纸上写比打字快。',
      '- 题目里不写答案，也不写解题过程。',
      '- 单独拿出来就能做，不说「如图」：要看图的题，把图上有什么用文字写进题目。',
      '- 每题带 point（考什么）和 hint（一句提示），no 从 1 起连着编。',
    ],
    jsonOnly(
      '{ "no": 1, "part": "basic", "q": "题目", "point": "考什么", "hint": "一句提示" }',
      '{ "no": 4, "part": "similar", "q": "题目", "point": "考什么", "hint": "一句提示" }',
    ),
  )

const PARTS: Readonly<Record<WrittenQuestion['part'], string>> = {
  basic: '本题的基本知识点',
  similar: '与本题相似的题',
}

function writtenAnswer(answer: string, photos: number): string {
  if (answer.trim()) return answer.trim()
  return photos > 0
    ? `（学生没敲字，只发来了 ${photos} 张手写作答的照片，请先读图再批。）`
    : '（学生一个字也没写。）'
}

export const writtenJudgePrompt = (
  item: WrongItem,
  stem: string,
  { no, part, q, point, hint }: WrittenQuestion,
  answer: string,
  photos = 0,
): string =>
  [
    '过关检测，书面小题：只批改下面这一小题。',
    ...shortItem(item, stem, '【这一道错题】'),
    '【这一小题】',
    `第 ${no} 题【${PARTS[part]}】${q}`,
    ...(point ? [`（考的是：${point}）`] : []),
    ...(hint ? [`（当时给的提示：${hint}）`] : []),
    '【学生的作答】',
    writtenAnswer(answer, photos),
    '【你要回什么】',
    ...(photos > 0 && answer.trim()
      ? [`附上的 ${photos} 张照片也是他这一题的作答：先读图，和上面的文字合起来批。`]
      : []),
    ...(photos > 0 ? [`照片上有好几道小题的作答时，只批第 ${no} 题的那一份。`] : []),
    '第一行只写「合格」或「不合格」。',
    '接着用一两句批语说明对在哪里，或者卡在哪里。可以用 LaTeX。',
    '不要把整道错题重新解一遍，只批这一小题；也不要写「继续加油」这类空话。',
    ...(photos > 0 ? ['照片没拍到这一题，或者看不清，就不判：第一行只写「再问」，第二行请他重新拍。'] : []),
  ].join('\n')
