/** The ways into registering homework, for any screen. */
import { late } from '../ui/late'
import { takePhotos } from '../camera/takePhotos'
import type { Assignment } from '../../common/records/assignment'
import { MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'
import { addCapturedPhotos, keptPhotos, type PhotoList } from '../assignment/photos'
import { openOverlay, showOverlay, showProblem } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import type { Way } from './registration'

const RegisterDialog = late(async () => (await import('./RegisterDialog')).RegisterDialog)
const AssignmentDialog = late(async () => (await import('./AssignmentDialog')).AssignmentDialog)
const PhotoImportDialog = late(async () => (await import('./PhotoImportDialog')).PhotoImportDialog)

/** The dialog that registers one assignment, from its photos or from what the pupil says. */
export const openRegistration = (type = '', way: Way = 'photo'): void =>
  void openOverlay(RegisterDialog, { type, way }, 'register')

export const openEditAssignment = (initial: Assignment): void =>
  void showOverlay(AssignmentDialog, { initial }, `edit:${initial.id}`)

export const openNewAssignment = (prefill?: Partial<Assignment>): void =>
  void openOverlay(AssignmentDialog, { prefill })

const sort = (photos: string[], type: string) => {
  if (photos.length > 0) openOverlay(PhotoImportDialog, { photos, type })
}

/** Photos from the disk, sorted into assignments; without a type the recognition tells it. */
export async function openPhotoImport(type = ''): Promise<void> {
  try {
    sort(await bridge.pickImages({ title: '选择作业照片（可多选）' }), type)
  } catch (error) {
    void showProblem(`选照片失败：${plainMessage(error)}`)
  }
}

/** The same with the camera. */
export async function openRegisterCapture(type = ''): Promise<void> {
  sort(await takePhotos({ alone: true }), type)
}

/** Photos of one homework, before or after the work. */
export async function openPhotoCapture(assignment: Assignment, list: PhotoList): Promise<void> {
  const max = MAX_ASSIGNMENT_PHOTOS - keptPhotos(assignment, list).length
  const names = await takePhotos({ max, alone: true })
  if (names.length > 0) await addCapturedPhotos(assignment, list, names)
}
