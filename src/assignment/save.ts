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
import { gradeByItself } from './requests'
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

/** What begins by itself with new homework. */
type FirstWork = { analysis: boolean; preserveContent?: boolean | undefined; check: boolean | undefined }

const begin = (
  made: Assignment,
  { analysis, preserveContent = false, check }: FirstWork,
): Promise<unknown> => {
  const { before, after } = made.images
  return Promise.all([
    analysis && bridge.analyzeAssignment(made.id, before.length, false, false, preserveContent),
    check && after.length > 0 && gradeByItself(made, after.length),
  ])
}

type Registered = { record: Assignment; begun: Promise<unknown> }

/**
 * Gives new records their numbers and stores them before anybody else gets one: two that are registered while the disk is
 * slow would otherwise get the same, and the later one would replace the other. All are handed over in the same moment,
 * with the work that begins by itself: by the time that the disk has the first one the application may have ended, and the
 * others would be lost, or nobody would have their photos read. Tells what fails, and answers nothing in its place.
 */
async function store(
  day: string,
  homework: readonly { fields: Partial<Assignment>; work: FirstWork }[],
  failed?: string,
): Promise<(Registered | undefined)[]> {
  const outcomes = await inTurn(() => {
    const listing = bridge.listAssignmentIds()
    const storing = homework.map(async ({ fields, work }) => {
      const taken = await listing
      const made = makeAssignment(day, fields, taken)
      taken.push(made.id)
      const stored = bridge.upsertAssignment(made)
      const begun = begin(made, work)
      // It fails with the record, which is what the pupil is told.
      begun.catch(() => undefined)
      const record = await stored
      noteRegistered(record.id)
      return { record, begun }
    })
    return Promise.allSettled(storing)
  })
  const failure = outcomes.find((outcome) => outcome.status === 'rejected')
  if (failure) saveFailed(failure.reason, failed)
  return outcomes.map((outcome) => (outcome.status === 'fulfilled' ? outcome.value : undefined))
}

/** Shows the work that has begun with new homework, and counts its stars. */
async function follow(registered: readonly Registered[]): Promise<void> {
  try {
    for (const { begun } of registered) await begun
    await reloadJobs()
  } catch (error) {
    saveFailed(error, '作业已经建好，但没能开始分析')
  }
  void countStars(registered.map(({ record }) => record))
}

/** Registers a new assignment on the chosen day and starts what its switches allow; answers nothing where that fails. */
export async function saveAssignment(
  draft: AssignmentDraft,
  options: SaveAssignmentOptions = {},
): Promise<Assignment | undefined> {
  const day = currentDay()
  const { mapBrief, previewBrief, practiceMap } = resolveAutoExec(draft, await settingsThere())
  const { preserveContent, recognizeContentOnly, asDone } = options
  const photos = draft.images.before.length > 0
  const written = preserveContent && !!draft.content?.trim()
  // Whatever the switches say: without the text there is nothing to work with.
  const isRead = recognizeContentOnly && photos
  const analysis = isRead || ((photos || written) && (mapBrief || previewBrief || practiceMap))
  const work = { analysis: !!analysis, preserveContent, check: asDone }
  const [registered] = await store(day, [{ fields: draft, work }])
  if (!registered) return undefined
  await reloadDay()
  showRegistered(registered.record)
  void follow([registered])
  return registered.record
}

/** What the registration dialog hands in. */
export async function registerAssignment(draft: RegistrationDraft): Promise<Assignment | undefined> {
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

/** One assignment for each group of sorted photos; answers the groups that could not be registered. */
export async function createAssignmentsFromGroups(
  photos: readonly string[],
  groups: readonly ClassifiedGroup[],
  autoExec: AutoExecConfig,
  day: string,
): Promise<ClassifiedGroup[]> {
  const { selectedId } = useDay.getState()
  let dropped = 0
  const homework = groups.map((group) => {
    const own = group.imageIndexes.flatMap((index) => photos[index] ?? [])
    const before = capPhotos([], own)
    dropped += own.length - before.length
    const done = group.isDone === true
    const fields = {
      subject: group.subject.trim(),
      type: group.type,
      title: group.title.trim(),
      ...(group.unread && { titleUnread: true }),
      // What stands there otherwise is a note to the pupil, and models would take it for the teacher's words.
      description: group.unread ? '' : group.description,
      images: { before, after: done ? [...before] : [] },
      autoExec,
      ...(done && { studyStatus: 'submitted' as const, directDone: true }),
    }
    return { fields, work: { analysis: before.length > 0, check: done } }
  })
  const registered = await store(day, homework, '建作业失败')
  const created = registered.filter((one) => one !== undefined)
  // The dialog may lie in its pill, and the pupil be at other homework by now.
  const stayed = useDay.getState().selectedId === selectedId
  await reloadDay()
  if (created[0] && stayed) showRegistered(created[0].record)
  if (dropped > 0) showToast(`每份作业最多 ${MAX_ASSIGNMENT_PHOTOS} 张照片——有 ${dropped} 张没能收进卡片`)
  await follow(created)
  return groups.filter((_, at) => !registered[at])
}
