/** The ways into registering homework, for any screen. */
import type { Assignment } from '../../common/records/assignment'
import type { PhotoList } from '../assignment/photos'
import { showToast } from '../app/toast'

const soon = () => showToast('这一步还在准备，做好后就能用。')

/** The dialog that registers one assignment. */
export const openRegistration = (_type = ''): void => soon()
export const openEditAssignment = (_assignment: Assignment): void => soon()
/** Photos from the disk, sorted into assignments. */
export const openPhotoImport = (_type = ''): void => soon()
/** The same with the camera. */
export const openRegisterCapture = (_type = ''): void => soon()
export const openPhotoCapture = (_assignment: Assignment, _list: PhotoList): void => soon()
