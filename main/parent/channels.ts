/*
 * Connects the page's requests about parents with the functions that carry them out, one channel
 * for each action. Most arguments are turned into text or numbers on the way, since the page may
 * send anything; titles, summary, day and photo are passed on as they came.
 */
import { handle, handleRead } from '../ipc/handle'
import { openParentFile, readParentFile, saveParentFileAs } from './files'
import { generatePairCode, parentStatus, unlinkParent } from './pairing'
import { pushParentPhoto, pushParentSummary, pushWeeklyReview, sendToParent } from './send'
import { ackFile } from './tell'
import { noteUnderway } from './underway'
import { askWeeklyBrief } from './weeklyBrief'

/**
 * Only null and undefined give the fallback, an empty text stays empty. Without it a missing note
 * would become the word "undefined".
 */
const text = (value: unknown, fallback = '') => String(value ?? fallback)

export function registerParentChannels(): void {
  handle('parent:paircode', (_from, studentName) => generatePairCode(text(studentName)))
  handleRead('parent:status', () => parentStatus())
  handle('parent:unlink', () => unlinkParent())
  handle('parent:ack', (_from, id, kind) => ackFile(Number(id), text(kind, 'received')))
  handle('parent:send-file', (_from, file, note) => sendToParent(text(file), text(note)))
  handle('parent:underway', (_from, titles) => noteUnderway(titles))
  // A missing id becomes NaN, which belongs to no file, so the page is told that the file is gone.
  handle('parent:save-as', (from, kind, id) => saveParentFileAs(from, text(kind), Number(id)))
  handle('parent:open-file', (_from, kind, id) => openParentFile(text(kind), Number(id)))
  handle('parent:read-file', (_from, kind, id) => readParentFile(text(kind), Number(id)))
  handle('parent:push-summary', (_from, summary, day) => pushParentSummary(summary, day))
  handle('parent:push-photo', (_from, photo) => pushParentPhoto(photo))
  handle('parent:weekly-ask', (_from, facts) => askWeeklyBrief(text(facts)))
  // Zero, a negative number and NaN all fail the comparison, so a useless time is passed on as
  // undefined.
  handle('parent:push-weekly', (_from, review, generatedAt) =>
    pushWeeklyReview(text(review), Number(generatedAt) > 0 ? Number(generatedAt) : undefined),
  )
}
