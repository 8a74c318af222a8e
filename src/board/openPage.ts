/** What exactly the pupil has before his eyes when he asks, tab by tab. */
import { hasReport, isWholeReport, reportGap } from '../../common/assignment/checked'
import { BUTTONS, tabName } from '../../common/names'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { durationText, shotTimeLabel } from '../../common/time/labels'
import { fitMaterial, wrongItemsText, type PageMaterial } from '../ask/material'
import { htmlToMarkdown, tidyOutlineText } from '../ask/materialText'
import { KNOWLEDGE_VARIANTS, knownCode, type TypeFeatures } from '../assignment/features'
import { isAssignmentDone } from '../assignment/records'
import { companionModeLabel } from '../companion/modes'
import { markedText } from '../marking/markedText'
import type { TabKey } from '../pane/boardHost'
import { practiceText } from '../rich/practice/practiceText'
import { knowledgePracticeSet, PRACTICE_TABS } from './panes/practiceSet'
import { firstKnowledge, knowledgeParts, shownKnowledge, shownLesson, type LessonView } from './shown'

interface Eyes {
  assignment: Assignment
  features: TypeFeatures
  wrongItems: readonly WrongItem[]
  /** What he chose inside the tab, if anything. */
  chosen: <T>(name: string, first: T) => T
}

/** The name of the part, where the tab has several, and what it says. */
type Page = { part?: string; text: string }

/** Beside the homework's own text. */
const BUDGET = 6000

const photos = (what: string, { length }: readonly unknown[]) => (length ? `${what} ${length} 张。` : '')

function practicePage({ assignment, chosen }: Eyes): Page {
  const sections = knowledgePracticeSet(assignment.board)
  const tab = PRACTICE_TABS.find(({ key }) => key === chosen('practice', 'flash')) ?? PRACTICE_TABS[0]
  const section = sections?.[tab.key].trim()
  if (!section) return { part: tab.label, text: '' }
  return {
    part: tab.label,
    text: `（这是给他练习用的，不是要交的作业：问到这里的题，答案和解析都可以直接讲。答案在页面上先盖着，点开才看得到。）\n${practiceText(section) || htmlToMarkdown(section)}`,
  }
}

const PAGES: Readonly<Record<TabKey, (eyes: Eyes) => Page>> = {
  content: ({ assignment: { description, images } }) => ({
    text: [
      '这一页就是上面资料里的作业要求和作业内容。',
      description.trim() && `备注：${description.trim()}`,
      photos('旁边有登记时拍的作业照片', images.before),
    ]
      .filter(Boolean)
      .join('\n'),
  }),
  map: (eyes) => {
    const { assignment, features, chosen } = eyes
    const { board, type } = assignment
    const part = shownKnowledge(
      knowledgeParts(features, type),
      chosen('knowledge', firstKnowledge(assignment)),
    )
    if (part === 'practice') return practicePage(eyes)
    const name = KNOWLEDGE_VARIANTS.find(({ key }) => key === part)?.label
    if (part === 'preview') return { part: name, text: htmlToMarkdown(board?.previewBrief) }
    const outline = tidyOutlineText(board?.knowledgeMap)
    return {
      part: name,
      text: outline && `（缩进表示层级：第一行是图的中心，往里一级是它的各个分支。）\n${outline}`,
    }
  },
  companion: ({ assignment: { type, companionLog = [], companionShots = [] } }) => ({
    text: [
      '学生在这一页选择怎么做作业、开始计时。',
      ...companionLog.map(
        ({ mode, startedAt, endedAt, plannedMinutes }, at) =>
          `第 ${at + 1} 次：${companionModeLabel(mode, type)}，${shotTimeLabel(startedAt)} 开始，用时 ${durationText(endedAt - startedAt)}${plannedMinutes ? `，计划 ${plannedMinutes} 分钟` : ''}`,
      ),
      photos('下面有做作业时拍的照片', companionShots),
    ]
      .filter(Boolean)
      .join('\n'),
  }),
  submit: ({ assignment }) => ({
    text: [
      photos('已经传上来的作答照片', assignment.images.after) || '还没有传作答照片。',
      ...(assignment.submitFiles ?? []).map(({ label }) => `附件：${label}`),
      isAssignmentDone(assignment) ? '这份作业已经确认完成。' : '这份作业还没有确认完成。',
    ].join('\n'),
  }),
  lesson: ({ assignment, features, chosen }) => {
    const view = shownLesson(features, assignment, chosen<LessonView>('lesson', 'detail'))
    if (view === 'detail') {
      const gap = reportGap(assignment)
      return { text: (gap ? `（${gap.text}。）\n` : '') + htmlToMarkdown(assignment.board?.lectureReport) }
    }
    const marked = markedText(assignment.homeworkMark)
    return {
      part: BUTTONS.quickMark,
      text:
        marked && `（左边是批过的照片，右边逐题列出对错。序号是这一页上的，卷面的题号可能不同。）\n${marked}`,
    }
  },
  weak: ({ assignment, wrongItems }) => {
    const { type, copyErrors = [] } = assignment
    const found =
      knownCode(type) === 'copy'
        ? copyErrors.map((error, at) => `第 ${at + 1} 处：${error}`).join('\n')
        : wrongItemsText(wrongItems)
    const isPartial = hasReport(assignment.board) && !isWholeReport(assignment)
    return { text: (isPartial ? '（作答还没有检查完，可能还有别的错。）\n' : '') + found }
  },
}

export function openPage(tab: TabKey, eyes: Eyes, question?: string): PageMaterial {
  const { part, text } = PAGES[tab](eyes)
  const label = [tabName(tab, eyes.assignment.type), part].filter(Boolean).join(' · ')
  return fitMaterial({ key: tab, label, icon: '' }, text || '（这一页现在还是空的。）', question, BUDGET)
}
