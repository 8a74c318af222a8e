import type {
  AssignmentBoard,
  TutorMode,
  TutorPane,
  TutorScript,
  TutorSegment,
} from '../../common/records/assignment'
import { readJson } from '../../common/replies/json'
import { memberOf, rowsWith, type MemberName } from '../../common/replies/members'

const MATERIAL = {
  lesson: { key: 'lectureReport', missing: '作后检查报告还没生成，先上交作业生成讲评后再来讲课' },
  map: { key: 'knowledgeMap', missing: '思维导图还没生成，先生成后再来讲课' },
  preview: { key: 'previewBrief', missing: '知识清单还没生成，先生成后再来讲课' },
} as const

/** What the script of a pane explains; never the material of another pane. */
export function selectTutorContent(board: AssignmentBoard | undefined, pane: TutorPane): string {
  const { key, missing } = MATERIAL[pane] ?? MATERIAL.preview
  const content = board?.[key]
  if (!content?.trim()) throw new Error(missing)
  return content
}

/** Refuses a script with a silent segment whole: the player would stand still there. */
export function parseTutorScript(
  reply: string,
  pane: TutorPane,
  mode: TutorMode,
  minutes: number,
): TutorScript {
  const segments = rowsWith(readJson(reply), 'text', 'heading', 'node').map((row): TutorSegment => {
    const text = (name: MemberName) => {
      const said = memberOf(row, name)
      return typeof said === 'string' || typeof said === 'number' ? String(said) : ''
    }
    return { heading: text('heading'), text: text('text'), node: text('node') }
  })
  if (segments.length === 0) throw new Error('讲课脚本解析失败：模型没返回有效的 segments 数组')
  const silent = segments.findIndex(({ text }) => !text.trim())
  if (silent >= 0) throw new Error(`讲课脚本第 ${silent + 1} 段正文为空，已放弃落盘（不残留半份）`)
  return { pane, mode, minutes, segments, generatedAt: 0 }
}

const TUTOR_CN = '一二三四五六七八九十'

/** Numbers the headings that have no number yet, in place; the overview gets none. */
export function numberTutorHeadings(segments: TutorSegment[]): void {
  let count = 0
  for (const segment of segments) {
    const heading = segment.heading.trim()
    if (!heading || heading === '概述' || /^(?:[一二三四五六七八九十]+、|\d+[、.．])/.test(heading)) continue
    segment.heading = `${TUTOR_CN[count] ?? count + 1}、${heading}`
    count++
  }
}
