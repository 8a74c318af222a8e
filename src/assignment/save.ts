/** Registering assignments and editing what was registered. */
import { resolveAutoExec } from '../../common/assignment/types'
import type { Assignment, AutoExecConfig, ClassifiedGroup } from '../../common/records/assignment'
import { oneByOne } from '../../common/order/oneByOne'
import { reloadJobs } from '../window/jobs'
import { showProblem } from '../window/overlays'
import { settingsThere } from '../window/settings'
import { showToast } from '../window/toast'
import { setRoomTab } from '../pane/roomTab'
import { bridge, plainMessage } from '../bridge'
import { currentDay, noteRegistered, reloadDay, selectAssignment, useDay } from './day'
import { capPhotos, MAX_ASSIGNMENT_PHOTOS } from './display'
import { isAssignmentDone } from '../../common/assignment/done'
import { makeAssignment } from './records'
import { analyzeAndReload, gradeByItself } from './requests'
import { settleStars } from './stars'

type AssignmentDraft = Pick<
  Assignment,
  'subject' | 'type' | 'title' | 'description' | 'content' | 'images' | 'autoExec'
> &
  Partial<Pick<Assignment, 'studyStatus' | 'directDone' | 'titleUnread'>>

type RegistrationDraft = {
  subject: string
  type: string
  title: string
  titleUnread: boolean
  description: string
  content: string
  images: string[]
  asDone: boolean
}

type SaveAssignmentOptions = {
  /** The content was written, and the analysis uses it instead of reading photos. */
  preserveContent?: boolean
  /** The content is still to be read from the photos. */
  recognizeContentOnly?: boolean
  asDone?: boolean
}

export const saveFailed = (error: unknown, what = '保存作业失败'): void =>
  void showProblem(`${what}：${plainMessage(error)}`)

/** The pupil goes on with what he has registered, from its first step, unless he has turned to another day. */
function showRegistered({ id, date }: Assignment): void {
  if (date !== currentDay()) return
  setRoomTab('content')
  selectAssignment(id)
}

/**
 * What is done already earns its stars today, and tomorrow it would be too late. Other homework has none yet. A check
 * that has begun must be known by then, since it may find mistakes.
 */
async function countStars(registered: readonly Assignment[]): Promise<void> {
  if (!registered.some(isAssignmentDone)) return
  await reloadJobs()
  await settleStars({ animate: true })
}

const inTurn = oneByOne()

/**
 * Gives a new record its number and stores it before anybody else gets one: two that are registered while the disk is
 * slow would otherwise get the same, and the later one would replace the other.
 */
const store = (day: string, fields: Partial<Assignment>): Promise<Assignment> =>
  inTurn(async () => {
    const made = makeAssignment(day, fields, await bridge.listAssignmentIds())
    const stored = await bridge.upsertAssignment(made)
    noteRegistered(stored.id)
    return stored
  })

/** Registers a new assignment on the chosen day and starts what its switches allow. */
export async function saveAssignment(
  draft: AssignmentDraft,
  options: SaveAssignmentOptions = {},
): Promise<boolean> {
  let stored: Assignment
  try {
    stored = await store(currentDay(), draft)
  } catch (error) {
    saveFailed(error)
    return false
  }
  await reloadDay()
  showRegistered(stored)

  const { mapBrief, previewBrief, practiceMap } = resolveAutoExec(
    { autoExec: stored.autoExec ?? draft.autoExec },
    await settingsThere(),
  )
  const photos = stored.images.before.length > 0
  const written = options.preserveContent && !!draft.content?.trim()
  if (options.recognizeContentOnly && photos) {
    // Whatever the switches say: without the text there is nothing to work with.
    void analyzeAndReload(stored, { contentOnly: false })
  } else if ((photos || written) && (mapBrief || previewBrief || practiceMap)) {
    await analyzeAndReload(stored, { preserveContent: !!options.preserveContent, contentOnly: false })
  }
  if (options.asDone && stored.images.after.length > 0) {
    await gradeByItself(stored, stored.images.after.length).catch((error: unknown) =>
      showToast(`没能自动开始讲评：${plainMessage(error)}`),
    )
  }
  void countStars([stored])
  return true
}

/** What the registration dialog hands in. */
export async function registerAssignment(draft: RegistrationDraft): Promise<boolean> {
  const { images, asDone, ...fields } = draft
  const written = draft.content.trim() !== ''
  return saveAssignment(
    {
      ...fields,
      images: { before: images, after: asDone ? [...images] : [] },
      autoExec: resolveAutoExec(undefined, await settingsThere()),
      ...(asDone && { studyStatus: 'submitted', directDone: true }),
    },
    { ...(written ? { preserveContent: true } : { recognizeContentOnly: true }), ...(asDone && { asDone }) },
  )
}

/**
 * One assignment for each group of sorted photos. What was created before a failure stays: answers how many of the
 * groups are registered, from the first one on.
 */
export async function createAssignmentsFromGroups(
  photos: readonly string[],
  groups: readonly ClassifiedGroup[],
  autoExec: AutoExecConfig,
  day: string,
): Promise<number> {
  const created: { record: Assignment; done: boolean }[] = []
  const { selectedId } = useDay.getState()
  let dropped = 0
  try {
    for (const group of groups) {
      const own = group.imageIndexes.flatMap((index) => photos[index] ?? [])
      const before = capPhotos([], own)
      dropped += own.length - before.length
      const done = group.isDone === true
      const record = await store(day, {
        subject: group.subject.trim(),
        type: group.type,
        title: group.title.trim(),
        ...(group.unread && { titleUnread: true }),
        // What stands there otherwise is a note to the pupil, and models would take it for the teacher's words.
        description: group.unread ? '' : group.description,
        images: { before, after: done ? [...before] : [] },
        autoExec,
        ...(done && { studyStatus: 'submitted', directDone: true }),
      })
      created.push({ record, done })
    }
  } catch (error) {
    saveFailed(error, '建作业失败')
  }
  // The dialog may lie in its pill, and the pupil be at other homework by now.
  const stayed = useDay.getState().selectedId === selectedId
  await reloadDay()
  if (created[0] && stayed) showRegistered(created[0].record)
  try {
    for (const { record, done } of created) {
      const { before, after } = record.images
      if (before.length > 0) await bridge.analyzeAssignment(record.id, before.length)
      if (done && after.length > 0) await gradeByItself(record, after.length)
    }
    await reloadJobs()
    if (dropped > 0) showToast(`每份作业最多 ${MAX_ASSIGNMENT_PHOTOS} 张照片——有 ${dropped} 张没能收进卡片`)
  } catch (error) {
    saveFailed(error, '作业已经建好，但没能开始分析')
  }
  void countStars(created.map(({ record }) => record))
  return created.length
}
