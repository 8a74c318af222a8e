/** What the model gets to see of the page that a question is about. */
import { isPartialReport, wasChecked } from '../../common/assignment/checked'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem, WrongState } from '../../common/records/study'
import { ASSIGNMENT_TABS, KNOWLEDGE_VARIANTS } from '../assignment/features'
import { wrongCounts } from '../assignment/wrongStats'
import { askedOf, type Span } from '../question/question'
import { askedOn } from './asked'
import {
  htmlToMarkdown,
  tidyMaterialText,
  tidyOutlineText,
  truncateMaterial,
  unwrapFence,
} from './materialText'
import { pickSections, sectionsFor } from './sections'

export interface PageMaterial {
  /** The block; it decides how the model may answer. */
  key: string
  label: string
  icon: string
  text: string
  fullLength: number
  usedLength: number
  truncated: boolean
  mode: 'full' | 'sections' | 'head'
  /** The numbers of the sections that were chosen for a question. */
  picked?: number[]
  sectionCount?: number
  /** What the pupil reads about it. */
  notice: string
  /** What the model has to know to answer from it. */
  hint?: string
  /** What is on the screen beside the talk, where that is something else. */
  open?: PageMaterial
  /** Reads what else belongs to it, for which the question waits. */
  complete?: () => Promise<PageMaterial>
}

/** What lies in the bag is no task of a homework, so nothing about it is held back. */
export const ASK_BAG_KEY = 'askbag'

const PAGE_MATERIAL_MAX = 12_000

type Told = Pick<Assignment, 'subject' | 'title' | 'description' | 'content'>
type Board = Assignment['board']

const partsOf = (...parts: string[]) => parts.filter(Boolean).join('\n\n')
function materialNotice(material: Omit<PageMaterial, 'notice'>): string {
  const { label, fullLength, usedLength, mode, picked, sectionCount } = material
  const fitted = {
    full: '',
    head: `（较长，只带了前 ${usedLength} 字）`,
    sections: picked
      ? `（较长，已按提问带入第 ${picked.join('、')} 节 / 全 ${sectionCount ?? picked.length} 节，小标题全文都在）`
      : '（较长，提问时按问题带入相关章节，小标题全文都在）',
  }[mode]
  return `已带入${label}${fullLength}字${fitted}，哪里不明白马上问`
}

type Head = Pick<PageMaterial, 'key' | 'label' | 'icon'>

export function fitMaterial(
  head: Head,
  text: string,
  question = '',
  budget = PAGE_MATERIAL_MAX,
  wanted: readonly Span[] = [],
): PageMaterial {
  const whole = truncateMaterial(text, budget)
  const told = (fitted: Omit<PageMaterial, 'notice' | keyof Head>): PageMaterial => {
    const material = { ...head, ...fitted }
    return { ...material, notice: materialNotice(material) }
  }
  if (!whole.truncated) return told({ ...whole, mode: 'full' })
  const { sections, named } = sectionsFor(text, question, budget)
  const places = wanted.length ? wanted : named
  const picked = sections.length > 1 ? pickSections(sections, question, budget, places) : undefined
  if (!picked) return told({ ...whole, mode: 'head' })
  return told({
    text: picked.text,
    truncated: true,
    fullLength: text.length,
    usedLength: picked.usedLength,
    mode: 'sections',
    sectionCount: sections.length,
    ...(question.trim() && { picked: picked.chosen.map(({ index }) => index) }),
  })
}

function contentText({ subject, title, description, content }: Partial<Told>): string {
  const named = [
    subject && `科目：${subject}`,
    title && `标题：${title}`,
    description && `备注：${description}`,
  ]
  return tidyMaterialText(content) || tidyMaterialText(named.filter(Boolean).join('\n'))
}

/** The questions of the homework, by which the model sees which one the pupil means. */
export function originalQuestionsBlock(assignment: Pick<Assignment, 'content'> | undefined): string {
  const content = tidyMaterialText(assignment?.content)
  return content && `【作业原题】（作业内容页识别出的全部题目，对照它判断学生问的是哪一道）\n${content}`
}

function blockText(block: string, board: NonNullable<Board>): string {
  switch (block) {
    case 'map':
      return tidyOutlineText(unwrapFence(board.knowledgeMap))
    case 'lesson':
      return htmlToMarkdown(board.lectureReport)
    case 'preview':
      return htmlToMarkdown(board.previewBrief)
    case 'weak':
      return (board.weakPoints ?? [])
        .map((point) => point.trim())
        .filter(Boolean)
        .map((point, at) => `${at + 1}. ${point}`)
        .join('\n')
    default:
      return ''
  }
}

const STATE_WORDS: Partial<Record<WrongState, string>> = { mastered: '已掌握', ignored: '已忽略' }

/** How many are left to learn, which whoever reads a cut list could not count. */
function tallyText(items: readonly WrongItem[]): string {
  const { total, open, mastered, ignored } = wrongCounts(items)
  const dealtWith = [mastered && `已掌握 ${mastered} 道`, ignored && `已忽略 ${ignored} 道`].filter(Boolean)
  return dealtWith.length ? `（共 ${total} 道：还没掌握 ${open} 道，${dealtWith.join('，')}）` : ''
}

export function wrongItemsText(items: readonly (WrongItem | null | undefined)[]): string {
  const there = items.filter((item) => !!item)
  if (!there.length) return ''
  const lines = there.flatMap((item, at) => [
    `${at + 1}. ${item.question.trim() || '未标号'}${STATE_WORDS[item.state] ? `（${STATE_WORDS[item.state]}）` : ''}`,
    ...[
      ['题干', askedOf(item)],
      ['学生的答案', item.studentAnswer],
      ['正确答案', item.right],
      ['错因', item.reason],
      ['学生自己的总结', item.selfSummary],
    ].flatMap(([name, text]) => (text?.trim() ? [`   ${name}：${text.trim()}`] : [])),
  ])
  return [`本次的错题${tallyText(there)}：`, ...lines].join('\n')
}

interface BoardTabOptions {
  assignment?: Partial<Told>
  wrongItems?: readonly WrongItem[]
  question?: string
  budget?: number
}

/** One page of a board; nothing when there is nothing on it yet. */
export function boardTabMaterial(
  block: string,
  board: Board,
  { assignment = {}, wrongItems = [], question, budget }: BoardTabOptions = {},
): PageMaterial | undefined {
  if (block !== 'content' && !board) return undefined
  const text = partsOf(
    ...(block === 'content' || !board
      ? [contentText(assignment)]
      : [originalQuestionsBlock(assignment), blockText(block, board)]),
    block === 'weak' ? wrongItemsText(wrongItems) : '',
  )
  if (!text) return undefined
  const tab = ASSIGNMENT_TABS.find(({ key }) => key === block)
  const label = tab?.label ?? KNOWLEDGE_VARIANTS.find(({ key }) => key === block)?.label ?? block
  return fitMaterial({ key: block, label, icon: tab?.icon ?? '' }, text, question, budget)
}

/** Whether the material is there to be explained: its answers are no secret any more. */
export const isExplained = ({ key }: PageMaterial): boolean => key === 'lesson' || key === 'weak'

/** Those that a question names first, and never so many that nothing else has room. */
function mistakesFor(question: string, items: readonly WrongItem[]): string {
  const asked = question.replace(/\s+/g, '')
  const isNamed = ({ question: label }: WrongItem) => {
    const name = label.replace(/\s+/g, '')
    return name !== '' && asked.includes(name)
  }
  const sorted = [...items.filter(isNamed), ...items.filter((item) => !isNamed(item))]
  return truncateMaterial(wrongItemsText(sorted), PAGE_MATERIAL_MAX / 2).text
}

/** The homework itself, and what went wrong with it; nothing while it has neither content nor requirement. */
export function assignmentTextMaterial(
  assignment: Pick<Assignment, 'requirement' | 'content' | 'board' | 'homeworkMark'> &
    Partial<Pick<Assignment, 'images'>>,
  question?: string,
  wrongItems: readonly WrongItem[] = [],
): PageMaterial | undefined {
  const { board, images } = assignment
  const requirement = tidyMaterialText(assignment.requirement)
  const content = tidyMaterialText(assignment.content)
  if (!requirement && !content) return undefined
  const label = [requirement && '作业要求', content && '作业内容'].filter(Boolean).join('与')
  // Once the work was looked through, its questions are explained and no longer coached.
  const isMarked = wasChecked(assignment)
  const { words, spans } = askedOn(content, question)
  const key = isMarked ? 'lesson' : 'companion'
  const text = partsOf(
    requirement && `【作业要求】\n${requirement}`,
    isMarked && images && isPartialReport({ images, board })
      ? '（作答还没有检查完：下面没有提到的题，对错还不知道。）'
      : '',
    isMarked ? mistakesFor(words, wrongItems) : '',
    content && `【作业内容】\n${content}`,
  )
  const above = text.length - content.length
  const wanted = spans.map(({ start, end }) => ({ start: start + above, end: end + above }))
  return fitMaterial({ key, label, icon: '📄' }, text, words, PAGE_MATERIAL_MAX, wanted)
}
