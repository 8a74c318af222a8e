import type { ClassifiedGroup } from '../records/assignment'

/** Stands for a title until the pupil or a later reading gives one. */
export const UNKNOWN_TITLE = '待确认的照片'

/** Whether anybody could tell what the photos of a group are. */
export const isRecognised = ({ title }: Pick<ClassifiedGroup, 'title'>): boolean => title !== UNKNOWN_TITLE
