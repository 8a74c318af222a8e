import type { Assignment } from '../../common/records/assignment'
import { timeDigits } from '../../common/time/labels'

// File systems forbid some of them; the full-width ones look the same.
const FORBIDDEN = /[\\/:*?"<>|\u0000-\u001f\u007f：／＼＞？｜]/g
const DEVICES = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])$/i
const MAX_CHARACTERS = 60

/** Any text as a part of a file name that every system takes; empty when nothing of it can stay. */
export function sanitizeFileName(text: string): string {
  const name = text
    .replace(/[\r\n\t]+/g, ' ')
    .replace(FORBIDDEN, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^[.\s]+|(?<![.\s])[.\s]+$/g, '')
  const short = Array.from(name).slice(0, MAX_CHARACTERS).join('').trim()
  return DEVICES.test(short) ? `${short}_` : short
}

/** Names an exported file by its content and the local time, so that one export doesn't replace another. */
export function exportFileName(base: string, extension: string, time = new Date()): string {
  const stamp = timeDigits(time).slice(0, 12)
  return `${sanitizeFileName(base) || '导出'}-${stamp}.${extension.replace(/^\./, '').toLowerCase() || 'bin'}`
}

/** What the exports of an assignment are called; titles often begin with the subject already. */
export function assignmentExportBase({ subject, title }: Pick<Assignment, 'subject' | 'title'>): string {
  const [first, whole] = [sanitizeFileName(subject ?? ''), sanitizeFileName(title ?? '')]
  const rest = first && whole.startsWith(first) ? whole.slice(first.length).trim() : whole
  return sanitizeFileName(first + rest) || '思维导图'
}
