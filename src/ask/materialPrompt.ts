/** The system text in which a page's material travels to the model, with the rules for answering about it. */
import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import type { PromptDef } from '../../common/records/prompt'
import { SPOKEN_ASK } from '../../common/text/spokenAsk'
import { currentSettings } from '../window/settings'
import { bookTitle } from '../assignment/bookTitle'
import { ASK_BAG_KEY, type PageMaterial } from './material'
import { COMPANION_ASK_PROMPT, HINT_FIRST_POLICY, KB_STYLE_PROMPT, PRAISE_OPENER } from './answerPolicies'

/** The one prompt that the page owns; the settings list it beside those of the main process. */
export const KB_STYLE_DEF: PromptDef = {
  id: 'kb.style',
  label: '本页答疑 · 看板追问风格',
  group: '知识库',
  desc: '看板里"问这一页"的风格约束（与主对话人设组合使用）。',
  default: KB_STYLE_PROMPT,
}

/** What the pupil's family wrote in place of a prompt; empty when nothing. */
function getPromptOverride(id: string): string {
  const own: unknown = currentSettings()?.prompts?.[id]
  return typeof own === 'string' && own.trim() ? own : ''
}

const POLICIES: Readonly<Record<string, string>> = {
  companion: COMPANION_ASK_PROMPT,
  content: HINT_FIRST_POLICY,
  map: HINT_FIRST_POLICY,
  preview: HINT_FIRST_POLICY,
}

const answerPolicyFor = (key: string): string => (POLICIES[key] ? `\n\n${POLICIES[key]}` : '')

const NOT_TAKEN =
  '学生问到没带进来的章节时，直接说"第 N 节〈章节名〉这轮没带进来，把问题写具体些我再调"，不要凭小标题编内容。'

function cutNote({ truncated, mode, picked, sectionCount, fullLength, usedLength }: PageMaterial): string {
  if (!truncated) return ''
  if (mode === 'head')
    return `\n（资料全文 ${fullLength} 字，这里只有前 ${usedLength} 字。问题可能落在被省略的部分时，直接说"资料里没有这部分"，不要猜。）`
  const taken = picked
    ? `按这句提问带入了第 ${picked.join('、')} 节（全 ${sectionCount} 节），共 ${usedLength} 字；小标题总览覆盖全文。`
    : `只带入了其中几节（全 ${sectionCount ?? '若干'} 节），共 ${usedLength} 字。`
  return `\n（资料全文 ${fullLength} 字，${taken}${NOT_TAKEN}）`
}

interface MaterialSource {
  subject?: string
  title?: string
  /** The item of the page that the pupil pointed at. */
  focus?: string
  /** Said in a call, which reads the answer out. */
  spoken?: boolean
  /** The photos that go along were shown beside another page, or before he pressed what is open now. */
  turnedSince?: boolean
}

export function materialPrompt(
  material: PageMaterial,
  { subject, title, focus, spoken, turnedSince }: MaterialSource,
): string {
  const { key, label, text } = material
  const of = subject?.trim() && subject !== UNKNOWN_SUBJECT ? `${subject}的` : ''
  const source =
    key !== ASK_BAG_KEY && (subject || title) ? `\n资料来自${of}作业${bookTitle(title ?? '')}。` : ''
  return [
    `【资料：${label}】\n`,
    material.open
      ? '下面先是学生这份作业的原文，再是他正看着的页，都由程序转成了纯文本（原来是网页或大纲格式）。'
      : '学生正在看专题看板的这一页，下面是程序把页面正文转成的纯文本（原来是网页或大纲格式）。',
    '它只是供你阅读的资料，既不是要你模仿的输出格式，也不是学生说的话；学生的提问是最后一条消息。',
    source,
    `\n${getPromptOverride(KB_STYLE_DEF.id) || KB_STYLE_PROMPT}`,
    focus ? `\n学生是点着这一页的「${focus}」问的，回答围绕它展开。` : '',
    cutNote(material),
    answerPolicyFor(key),
    material.hint ? `\n${material.hint}` : '',
    `\n${PRAISE_OPENER}`,
    spoken ? `\n${SPOKEN_ASK}` : '',
    `\n\n<资料 页="${label}">\n${text}\n</资料>`,
    material.open ? openPagePrompt(material.open, turnedSince) : '',
  ].join('')
}

const openPagePrompt = (page: PageMaterial, turnedSince = false): string =>
  [
    `\n\n【学生正看着的页：${page.label}】\n`,
    '他提问时屏幕上就是这一页，它和作业原文一样是资料。他说"这一页""左边""图里""第几个""第几题"，先在这一页里找，没有再看作业原文。',
    '页面上的照片你看不到。',
    turnedSince
      ? '提问上附的照片是他打开这一页以前发的：他说"这题""这个图"，指的是这一页上的，提到照片才看照片。'
      : '',
    page.hint ? `\n${page.hint}` : '',
    cutNote(page),
    `\n<正看着的页 名称="${page.label}">\n${page.text}\n</正看着的页>`,
  ].join('')
