import { isRecognised } from '../../common/assignment/recognised'
import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import { errorText, logLine } from '../base/log'
import type { JobContext } from '../jobs/runner'
import { limitRequest } from '../services/limitRequest'
import { getAssignment, patchAssignment } from '../store/assignments'
import { MAX_IMAGES_PER_CALL } from './batches'
import { sortPhotos } from './classify'

/** The text is there already, and its job shouldn't wait much longer for a name. */
const LIMIT_MS = 90_000

const lacksSubject = ({ subject }: Assignment) => !subject || subject === UNKNOWN_SUBJECT
/** Without a subject nothing was recognised at all, so nobody has chosen to leave the title out. */
const lacksTitle = (now: Assignment) =>
  !isRecognised(now) || (!now.title && (now.titleUnread === true || lacksSubject(now)))

/**
 * Gives homework the subject and title that its registration could not read from the photos. What the pupil has
 * chosen stays, also when he does so meanwhile. Never fails: the homework has its text either way.
 */
export async function nameByPhotos(settings: AppSettings, id: string, ctx: JobContext): Promise<void> {
  const { signal, release } = limitRequest(LIMIT_MS, ctx.signal)
  try {
    const before = getAssignment(id)
    if (!before || !(lacksSubject(before) || lacksTitle(before))) return
    const photos = before.images.before.slice(0, MAX_IMAGES_PER_CALL)
    const [found] = await sortPhotos(settings, photos, signal, { isOne: true })
    if (!found || found.subject === UNKNOWN_SUBJECT) return
    const named = await patchAssignment(id, (now) => {
      const patch: AssignmentPatch = { titleUnread: undefined }
      if (lacksSubject(now)) patch.subject = found.subject
      if (lacksTitle(now)) patch.title = found.title
      return patch
    })
    if (named) ctx.block('content')
  } catch (error) {
    logLine('analysis', `科目和标题没能补上：${errorText(error).slice(0, 160)}`)
  } finally {
    release()
  }
}
