import { BUTTONS } from '../names'

/** What stands in a report where a photo could not be checked, or not to its end. */

export const EMPTY = `这一页上没有找到要检查的内容。要是上面有作业，可以点「${BUTTONS.generate}」再检查一次。`
export const CUT = `这一页后面的内容这次没有写完。想看完整的，可以点「${BUTTONS.generate}」再检查一次。`
export const MISSING = `这一页没能检查出来。要是上面有作业，可以点「${BUTTONS.generate}」再检查一次；照片不清楚的话，先重新拍一张。`
const NOTES = [CUT, MISSING, '张照片打不开']

/** Whether this part of a report tells why a page isn't there, or not to its end. */
export const isNoted = (part: string): boolean => NOTES.some((text) => part.includes(text))

/** Under a heading of its own, or it would belong to the question before it; the joined report has the photo's place there. */
export const pageNote = (text: string): string => `<h2>第 1 页</h2>\n<p>${text}</p>`

const NOTE = /<h2>第 (\d+) 页<\/h2>\n<p>[^<]*<\/p>\n?/g

/** The report of photos that have changed since: a note goes with its photo, and moves with it. */
export const withNotesOf = (report: string, before: readonly string[], now: readonly string[]): string =>
  report.replace(NOTE, (note, no: string) => {
    if (!isNoted(note) && !note.includes(EMPTY)) return note
    const place = now.indexOf(before[Number(no) - 1] ?? '')
    return place < 0 ? '' : note.replace(/第 \d+ (?=[页张])/g, `第 ${place + 1} `)
  })
