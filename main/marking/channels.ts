/*
 * Connects the channels on which a window asks for marking, a second look or a verdict with the
 * functions that do and store the work, and sends the progress of a marking back to the asking
 * window.
 */
import { handle, handleRecords } from '../ipc/handle'
import { AUTO_REVIEW_AFTER_MARK, autoReviewing } from './autoReview'
import { markAndStore } from './mark'
import { reviewAndStore, setVerdict } from './review'

export function registerMarkingChannels(): void {
  handleRecords('homework:mark', (from, id) =>
    markAndStore(id, (progress) => from.send('homework:progress', id, progress)),
  )
  handleRecords('homework:review', (_from, id, questionNo) => reviewAndStore(id, questionNo))
  handleRecords('homework:verdict', async (_from, id, questionNo, v, note) => ({
    ok: true,
    mark: await setVerdict(id, questionNo, v, note),
  }))
  handle('homework:isReviewing', (_from, id) => AUTO_REVIEW_AFTER_MARK && autoReviewing.has(id))
}
