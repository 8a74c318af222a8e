/** The labels of a wrong item's reason; a longer one stands before its own beginning. */
const REASON_LABELS = [
  '这道题在问什么',
  '解题思路',
  '其他解法',
  '你的作答',
  '你的答案',
  '正确答案',
  '判定',
  '错在哪儿',
  '错在哪',
  '这题该从哪里入手',
  '可能的原因',
]

const LABEL_MARK = new RegExp(`(?<=^|[\\s。；，、！？!?])(${REASON_LABELS.join('|')})[：:]`, 'g')

interface ReasonSection {
  label: string
  body: string
}

/** The labelled parts of a reason; none when it is better shown as one block. */
export function splitReasonSections(reason: string | null | undefined): ReasonSection[] {
  const text = reason?.trim() ?? ''
  const marks = [...text.matchAll(LABEL_MARK)]
  if (marks.length < 2) return []
  return marks.map((mark, i) => ({
    label: mark[1] ?? '',
    body: text.slice(mark.index + mark[0].length, marks[i + 1]?.index).trim(),
  }))
}
