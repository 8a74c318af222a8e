/** What exactly the pupil has before his eyes when he asks, tab by tab. */
import { isCopiedFlawlessly, isPartialReport, reportGap } from '../../common/assignment/checked'
import { checkedAs } from '../../common/assignment/types'
import { BUTTONS, tabName } from '../../common/names'
import type { Assignment, LectureNavItem, Verdict } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { durationText, shotTimeLabel } from '../../common/time/labels'
import { askedOn } from '../ask/asked'
import { fitMaterial, wrongItemsText, type PageMaterial } from '../ask/material'
import { htmlToMarkdown, tidyMaterialText, tidyOutlineText } from '../ask/materialText'
import { splitSections } from '../ask/sections'
import { flowOf, KNOWLEDGE_VARIANTS, type TypeFeatures } from '../assignment/features'
import { isAssignmentDone } from '../../common/assignment/done'
import { companionModeLabel, companionModesFor } from '../companion/modes'
import { markedText, openQuestionText } from '../marking/markedText'
import { NONE, onQuestions, OPEN_QUESTION, type OnQuestions } from '../marking/onQuestions'
import { VERDICT_LABELS } from '../marking/verdicts'
import type { TabKey } from '../pane/boardHost'
import { reciteStats, reciteSummaryLines } from '../recite/stats'
import { loadMindMapLayout, type MindMapLayout } from '../rich/mindmap/layout'
import { practiceText } from '../rich/practice/practiceText'
import { knowledgePracticeSet, PRACTICE_TABS } from './panes/practiceSet'
import { firstKnowledge, knowledgeParts, shownKnowledge, shownLesson, type LessonView } from './shown'

/**
 * What the pages are made from. They only read it, and reach what is open on the screen through
 * chosen alone.
 */
interface Eyes {
  assignment: Assignment
  features: TypeFeatures
  wrongItems: readonly WrongItem[]
  /** What he chose inside the tab, if anything. */
  chosen: <T>(name: string, first: T) => T
}

/**
 * What one tab yields before it is cut to size. Only text is subject to the budget; hint is added
 * to the result afterwards.
 */
type Page = {
  /** The name of the part, where the tab has several. */
  part?: string
  /**
   * Empty means that there is nothing to see: openPage then puts a fixed sentence in its place and
   * drops the hint.
   */
  text: string
  /** What has to be known to read it. */
  hint?: string
  /** The heading that the pupil pressed last: a long page has to bring what stands below it. */
  pressed?: string
}

/**
 * Ends without a full stop, because one caller closes the sentence and the other goes on with a
 * colon and the question itself.
 */
const opened = (what: string) => `他刚点开的是${what}，说"这题""这道题"就是问它`

/** Beside the homework's own text. */
const BUDGET = 6000

/**
 * Gives an empty string for no photos, which the callers filter out or replace by a sentence of
 * their own.
 */
const photos = (what: string, { length }: readonly unknown[]) => (length ? `${what} ${length} 张。` : '')

/**
 * The exercises have tabs of their own inside the map tab, so a second choice, 'practice', is read
 * here.
 */
function practicePage({ assignment, chosen }: Eyes): Page {
  const sections = knowledgePracticeSet(assignment.board)
  // A choice that matches no tab falls back to the first one, so that tab is always defined below.
  const tab = PRACTICE_TABS.find(({ key }) => key === chosen('practice', 'flash')) ?? PRACTICE_TABS[0]
  const section = sections?.[tab.key].trim()
  if (!section) return { part: tab.label, text: '' }
  // Where practiceText finds nothing to list, the section is still told, as plain converted HTML.
  return {
    part: tab.label,
    hint: '这是给他练习用的，不是要交的作业：问到这里的题，答案和解析都可以直接讲。答案在页面上先盖着，点开才看得到。',
    text: practiceText(section) || htmlToMarkdown(section),
  }
}

/** How the branches of the map lie before him; he names them by that. */
const LAYOUTS: Readonly<Record<MindMapLayout, string>> = {
  0: '分支都在左边，从上往下排',
  1: '分支都在右边，从上往下排',
  2: '单数的分支（一、三、五……）在左边，双数的（二、四……）在右边，都从上往下排',
}

/**
 * One function for each tab; the Record type makes the compiler ask for one when a TabKey is
 * added. Lines that don't apply come out as '', false or undefined, and filter(Boolean) takes them
 * out before joining, so no blank lines are left.
 */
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
    // The choice is checked against the parts that this type and these features have, as it may
    // name one that isn't there. With nothing chosen, the assignment itself decides where to
    // begin.
    const part = shownKnowledge(
      knowledgeParts(features, type),
      chosen('knowledge', firstKnowledge(assignment)),
    )
    if (part === 'practice') return practicePage(eyes)
    const name = KNOWLEDGE_VARIANTS.find(({ key }) => key === part)?.label
    if (part === 'preview') return { part: name, text: htmlToMarkdown(board?.previewBrief) }
    return {
      part: name,
      hint: `缩进表示层级：第一行是图的中心，往里一级是它的各个分支，图上按顺序标着一、二、三……${LAYOUTS[loadMindMapLayout()]}。`,
      text: tidyOutlineText(board?.knowledgeMap),
    }
  },
  // A session without a planned time has 0 there, and then the plan isn't mentioned at all.
  companion: ({ assignment: { type, companionLog = [], companionShots = [] }, features }) => ({
    text: [
      '学生在这一页选择怎么做作业、开始计时：',
      ...companionModesFor(type, features).map(({ label, desc }) => `「${label}」${desc}`),
      ...companionLog.map(
        ({ mode, startedAt, endedAt, plannedMinutes }, at) =>
          `第 ${at + 1} 次：${companionModeLabel(mode, type)}，${shotTimeLabel(startedAt)} 开始，用时 ${durationText(endedAt - startedAt)}${plannedMinutes ? `，计划 ${plannedMinutes} 分钟` : ''}`,
      ),
      photos('下面有做作业时拍的照片', companionShots),
    ]
      .filter(Boolean)
      .join('\n'),
  }),
  // No filter is needed here: each line has text, as the missing photos get a sentence too.
  submit: ({ assignment }) => ({
    text: [
      photos('已经传上来的作答照片', assignment.images.after) || '还没有传作答照片。',
      ...(assignment.submitFiles ?? []).map(({ label }) => `附件：${label}`),
      isAssignmentDone(assignment) ? '这份作业已经确认完成。' : '这份作业还没有确认完成。',
    ].join('\n'),
  }),
  // The tab has two views, the detailed report and the quick marks. Each finds the question opened
  // last in its own way, and an outdated choice must not be told as open.
  lesson: ({ assignment, features, chosen }) => {
    const view = shownLesson(features, assignment, chosen<LessonView>('lesson', 'detail'))
    if (view === 'detail') {
      const { lectureReport, lectureNav = [] } = assignment.board ?? {}
      // The report itself says nothing of what is right.
      const judged = lectureNav.filter(
        (item): item is LectureNavItem & { verdict: Verdict } => item.verdict !== 'unknown',
      )
      const gap = reportGap(assignment)
      const last = chosen<LectureNavItem | undefined>('report-question', undefined)
      // Number and heading must both match an item of the present report. So an item pressed in an
      // earlier report, where number 3 had another heading, finds nothing, and neither the hint
      // nor pressed mentions it.
      const open = lectureNav.find(({ no, heading }) => no === last?.no && heading === last.heading)
      return {
        pressed: open?.heading,
        hint: [
          gap && `${gap.text}。`,
          judged.length > 0 &&
            `页面最上面逐题标着对错：${judged.map(({ no, label, verdict }) => `${label || `第 ${no} 题`} ${VERDICT_LABELS[verdict]}`).join('；')}。`,
          open && `${opened(open.label || `第 ${open.no} 题`)}。`,
        ]
          .filter(Boolean)
          .join(''),
        text: htmlToMarkdown(lectureReport),
      }
    }
    const mark = assignment.homeworkMark
    // Takes the first opened number of this marking. With none open, the map has no keys and no is
    // undefined, so the sentence about it hangs on the text in open.
    const [no] = onQuestions(chosen<OnQuestions<true>>(OPEN_QUESTION, NONE), mark).keys()
    const open = openQuestionText(mark, no)
    return {
      part: BUTTONS.quickMark,
      hint: [
        '左边是批过的照片，右边逐题列出对错。序号是这一页上的，卷面的题号可能不同。',
        open && `${opened(`序号 ${no} 这一题`)}：\n${open}`,
      ]
        .filter(Boolean)
        .join('\n'),
      text: markedText(mark),
    }
  },
  // The text never stays empty, because mistakesText has a sentence for each case. So this tab
  // always keeps its hint, with the warning about an unfinished check.
  weak: ({ assignment, wrongItems }) => ({
    hint: `这一页上半是「过程回顾」（什么时候登记和完成、提过多少问题），那里的数字你看不到；下半是「错点跟踪」。${isPartialReport(assignment) ? '作答还没有检查完，可能还有别的错。' : ''}`,
    text: [
      flowOf(assignment.type) === 'recite' &&
        reciteSummaryLines(reciteStats(assignment.practice?.logs)).join(''),
      mistakesText(assignment, wrongItems),
    ]
      .filter(Boolean)
      .join('\n'),
  }),
}

/**
 * Finding nothing listed is told as just that. Only a copying task that isCopiedFlawlessly
 * confirms is said to have no mistakes.
 */
function mistakesText(assignment: Assignment, items: readonly WrongItem[]): string {
  const { type, copyErrors = [] } = assignment
  if (checkedAs(type) !== 'copy')
    return (
      wrongItemsText(items) || (checkedAs(type) === 'paper' ? '还没有列出错题。' : '这一类作业不收错题。')
    )
  // Listed errors come first: the question whether the copy is flawless is only asked when there
  // are none.
  if (copyErrors.length > 0) return copyErrors.map((error, at) => `第 ${at + 1} 处：${error}`).join('\n')
  return isCopiedFlawlessly(assignment) ? '检查过了，没有发现抄写错误。' : '还没有列出抄写错误。'
}

/**
 * Takes the page of the tab, then fits its text to the budget, preferring what the question is
 * about. Without a question the same steps run, with whatever askedOn makes of undefined.
 */
export function openPage(tab: TabKey, eyes: Eyes, question?: string): PageMaterial {
  const { part, text, hint, pressed } = PAGES[tab](eyes)
  const label = [tabName(tab, eyes.assignment.type), part].filter(Boolean).join(' · ')
  const head = { key: tab, label, icon: '' }
  if (!text) return fitMaterial(head, '（这一页现在还是空的。）')
  // The homework's own text goes along, so that a question like 计算题第二问 can be matched to the right
  // part where the numbers start again at 1.
  const { words, isMeant } = askedOn(tidyMaterialText(eyes.assignment.content), question)
  // Only the report is split into sections; on the other tabs told is empty and no range is asked
  // for.
  const told = tab === 'lesson' ? splitSections(text).filter(({ heading }) => isMeant(heading)) : []
  // Ranges count characters in text as it stands here, so text must not be changed between the
  // split and fitMaterial.
  const wanted = told.map(({ start, length }) => ({ start, end: start + length }))
  // Outside the text, which may be cut.
  const asked = words && pressed ? `${pressed}\n${words}` : words
  return { ...fitMaterial(head, text, asked, BUDGET, wanted), hint }
}
