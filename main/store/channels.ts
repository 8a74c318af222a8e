/*
 * Connects the channels that windows call with the functions of the store. Arguments that may come
 * in the wrong shape are first made into texts, lists or whole records, then the store does the
 * work, and its result goes back to the caller. Where a change is announced, the write is awaited
 * first, so a write that fails rejects the request and no window is told. Homework requests bound
 * through `whenRead` also wait until their table has been read.
 */
import { isPageView } from '../../common/records/ledger'
import { ASKBAG_TEXT_MAX, type AskBagItem, type WrongMastery } from '../../common/records/study'
import { isRecord } from '../../common/settings/normalize'
import { whenFree } from '../base/busy'
import { broadcastDataChanged } from '../base/windows'
import { handle, handleRead, handleRecords } from '../ipc/handle'
import { ensureOpLogBackfill, loadOpLog, loadOpsOf, opLogReady, purgeOpLogOlderThan } from '../ledgers/opLog'
import * as askBag from './askBag'
import * as assignments from './assignments'
import { loadAssignmentWork } from './assignmentWork'
import * as dates from './conversationDays'
import * as jobs from './jobs'
import * as knowledge from './knowledge'
import * as tables from './tables'
import * as wrong from './wrongItems'

/**
 * Null and undefined become an empty text, but 0 becomes '0' and false 'false'.
 */
const text = (value: unknown): string => (value == null ? '' : String(value))
/**
 * Trimmed before it is cut, so that leading blanks use up none of the permitted length.
 */
const shortened = (value: unknown): string => text(value).trim().slice(0, ASKBAG_TEXT_MAX)
/**
 * Anything but an array counts as an empty list; numbers in an array become texts, so [1, null]
 * gives ['1', ''].
 */
const list = (value: unknown): string[] => (Array.isArray(value) ? value.map(text) : [])

/**
 * Binds the requests for the tables. What changes a number on a badge is announced once it is written; every
 * window then counts anew.
 */
export function registerStoreChannels(): void {
  registerAssignments()
  registerWrongItems()
  registerAskBag()
  registerJobsAndKnowledge()
}

/** The first requests come while the largest file is still being read. */
const whenRead = async <T>(work: () => T | Promise<T>): Promise<T> => {
  // The work is handed over as a function, so it touches no row before the table is ready.
  await tables.assignments.ready()
  return whenFree(work)
}

function registerAssignments(): void {
  handle('assign:list', (_from, date) => whenRead(() => assignments.loadAssignments(date)))
  handle('assign:heads', () => whenRead(assignments.loadAssignmentHeads))
  handle('assign:ids', async () => {
    // This request needs the log as well as the table, so it waits for both.
    await opLogReady()
    return whenRead(assignments.loadTakenIds)
  })
  handle('assign:briefs', (_from, ids) => whenRead(() => assignments.loadAssignmentBriefs(list(ids))))
  handle('assign:work', () => whenRead(loadAssignmentWork))
  handle('assign:maps', () => whenRead(assignments.loadAssignmentMaps))
  handle('assign:get', (_from, id) => whenRead(() => assignments.getAssignment(id)))
  handleRecords('assign:upsert', async (_from, assignment) => {
    const stored = await assignments.upsertAssignment(assignment)
    // Its wrong items follow it to another day or subject.
    if (assignment.wrongItemIds?.length) broadcastDataChanged(['wrong'])
    return stored
  })
  handleRecords('assign:patch', async (_from, id, patch) => {
    const stored = await assignments.patchAssignment(id, patch)
    // Only a patch that names a day or a subject matters here: { subject: '数学' } on homework with
    // wrong items is announced, { title: '分数' } is not. The list is that of the stored row, since
    // a patch seldom carries it.
    if (stored?.wrongItemIds?.length && (patch.date ?? patch.subject)) broadcastDataChanged(['wrong'])
    return stored
  })
  handleRecords('assign:remove', async (_from, id) => {
    await assignments.removeAssignment(id)
    // Its wrong items went with it.
    broadcastDataChanged(['wrong'])
  })
  handleRead('op:log', async (_from, ids) => {
    await tidyOpLog()
    if (!ids) return loadOpLog(3000)
    // Nothing was done with homework before it was registered; of deleted homework that is unknown, and a moment that is
    // still to come is from a clock that ran ahead.
    const since = (id: string) => tables.assignments.find(id)?.createdAt || 0
    // One lower bound serves all ids: homework created at 500 and 200 gives 200. A single id that
    // is unknown or lies in the future gives 0 and so opens the whole log.
    return loadOpsOf(ids, Math.min(...ids.map((id) => (since(id) > Date.now() ? 0 : since(id)))))
  })
  handleRead('op:counted', async () => {
    await tidyOpLog()
    // The log is taken once and split, so each entry lands on exactly one side. Of page views only
    // the moments are sent.
    const all = loadOpLog()
    return {
      operations: all.filter((entry) => !isPageView(entry)),
      views: all.filter(isPageView).map(({ at }) => at),
    }
  })
  handleRead('idx:dates', () => dates.loadDateIndex())
  handle('idx:dates-rebuild', () => dates.rebuildDateIndex())
  // Without a date the assignments of all days are answered. Jobs that have ended in any way are
  // left out.
  handleRead('idx:overview', (_from, date) => ({
    dates: dates.loadDateIndex(),
    assignments: assignments.loadAssignments(date),
    jobs: jobs.loadJobs().filter(({ status }) => status === 'queued' || status === 'running'),
  }))
  handle('idx:paths', () => tables.indexPaths())
}

/** Whoever reads the log sees to both, so that nothing else has to remember them. */
async function tidyOpLog(): Promise<void> {
  await opLogReady()
  // Filled up before it is purged, so that entries added from old homework are subject to the same
  // limit in the same pass.
  await ensureOpLogBackfill(() => tables.assignments.rows())
  purgeOpLogOlderThan(6)
}

function registerWrongItems(): void {
  handleRead('wrong:list', (_from, filter) => wrong.loadWrongItems(filter))
  handleRead('wrong:listByIds', (_from, ids) => {
    // Ids without an item are skipped, and doubled ones count once. The answer follows the order
    // of the table, not that of the request; with no ids the table is not even loaded.
    const wanted = new Set(list(ids))
    return wanted.size ? wrong.loadWrongItems().filter((item) => wanted.has(item.id)) : []
  })
  handleRecords('wrong:add', async (_from, items) => {
    const added = await wrong.addWrongItems(items)
    broadcastDataChanged(['wrong'])
    return added
  })
  handleRecords('wrong:set-state', async (_from, id, state) => {
    await wrong.setWrongItemState(id, state)
    broadcastDataChanged(['wrong'])
  })
  // A summary changes no count, so nothing is announced; null is passed on as an empty text.
  handleRecords('wrong:set-summary', (_from, id, summary) => wrong.setWrongItemSummary(id, text(summary)))
  handleRecords('wrong:set-mastery', async (_from, id, draft) => {
    // A draft that is no record arrives as null, which clears what was stored.
    await wrong.setWrongItemMastery(text(id), masteryOf(draft))
    broadcastDataChanged(['wrong'])
  })
  handleRecords('wrong:remove', async (_from, ids) => {
    // Without a proper list no id is passed on, so a malformed request cannot remove items by
    // accident.
    const count = await wrong.removeWrongItemsAndDetach(list(ids))
    broadcastDataChanged(['wrong'])
    return count
  })
}

/** The three pages of a draft come from one generation, so they are stored whole or not at all. */
function masteryOf(draft: unknown): WrongMastery | null {
  if (!isRecord(draft)) return null
  // Members not named here are dropped. An `updatedAt` of 5 stays 5, while 0, a missing one or 'x'
  // becomes the present moment. `talkHash` is left out altogether when empty, so that its absence
  // can be told from a value.
  return {
    solve: text(draft.solve),
    knowledge: text(draft.knowledge),
    drill: text(draft.drill),
    updatedAt: Number(draft.updatedAt) || Date.now(),
    stemHash: text(draft.stemHash),
    ...(draft.talkHash ? { talkHash: text(draft.talkHash) } : {}),
    ver: Number(draft.ver) || 0,
  }
}

function registerAskBag(): void {
  handleRead('askbag:list', (_from, filter) => askBag.loadAskBagItems(filter))
  handleRecords('askbag:add', async (_from, item: AskBagItem) => {
    const { text: question, subject, source } = item
    // The spread comes first, so that the cleaned texts replace those that were sent; id, state
    // and creation time pass through unchanged.
    const added = await askBag.addAskBagItem({
      ...item,
      text: shortened(question),
      subject: text(subject),
      source: text(source),
    })
    broadcastDataChanged(['askbag'])
    return added
  })
  handleRecords('askbag:set-state', async (_from, id, state) => {
    await askBag.setAskBagItemState(id, state)
    broadcastDataChanged(['askbag'])
  })
  handleRecords('askbag:set-subject', (_from, id, subject) => askBag.setAskBagItemSubject(id, text(subject)))
  // A member that is undefined leaves the stored one as it is; thus a patch of { text: 5 } changes
  // no text. The subject is handed on as it came.
  handleRecords('askbag:update', (_from, id, patch) =>
    askBag.updateAskBagItem(text(id), {
      text: typeof patch?.text === 'string' ? shortened(patch.text) : undefined,
      subject: patch?.subject,
    }),
  )
  handleRecords('askbag:remove', async (_from, ids) => {
    await askBag.removeAskBagItems(list(ids))
    broadcastDataChanged(['askbag'])
  })
}

/**
 * These requests go straight to their tables: nothing is converted on the way, and no change is
 * announced.
 */
function registerJobsAndKnowledge(): void {
  handleRead('job:list', () => jobs.loadJobs())
  handleRecords('job:enqueue', (_from, job) => jobs.enqueueJob(job))
  handleRecords('job:patch', (_from, id, patch) => jobs.patchJob(id, patch))
  handleRead('kb:list', (_from, filter) => knowledge.loadKb(filter))
  handleRecords('kb:upsert', (_from, entry) => knowledge.upsertKb(entry))
  handleRecords('kb:remove', (_from, id) => knowledge.removeKb(id))
}
