/** Lists of stored photos that are still being sorted and edited. */
import type { ClassifiedGroup } from '../../common/records/assignment'
import { MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'

/** The edited version takes the place of the photo, which may have moved while the version was being stored. */
export function replacePhoto(
  photos: readonly string[],
  index: number,
  name: string,
  next: string,
): readonly string[] {
  const at = photos[index] === name ? index : photos.indexOf(name)
  return at < 0 ? photos : photos.with(at, next)
}

/** The photos of all suggested assignments, and which of them belong to each. */
export interface Sorted {
  photos: readonly string[]
  groups: readonly ClassifiedGroup[]
}

/** A suggestion whose last photo goes is gone too. */
export function withoutPhoto({ photos, groups }: Sorted, index: number): Sorted {
  return {
    photos: photos.filter((_, at) => at !== index),
    groups: groups.flatMap((group) => {
      const imageIndexes = group.imageIndexes
        .filter((at) => at !== index)
        .map((at) => (at > index ? at - 1 : at))
      return imageIndexes.length > 0 ? { ...group, imageIndexes } : []
    }),
  }
}

/** Photos that one assignment can't hold go into a further one, so that none is left behind. */
export const inParts = (groups: readonly ClassifiedGroup[]): ClassifiedGroup[] =>
  groups.flatMap((group) => {
    const { title, imageIndexes } = group
    const count = Math.max(1, Math.ceil(imageIndexes.length / MAX_ASSIGNMENT_PHOTOS))
    return Array.from({ length: count }, (_, part) => ({
      ...group,
      title: title && part > 0 ? `${title}（${part + 1}）` : title,
      imageIndexes: imageIndexes.slice(part * MAX_ASSIGNMENT_PHOTOS, (part + 1) * MAX_ASSIGNMENT_PHOTOS),
    }))
  })

/** Photos that nothing recognised, in one assignment, for the pupil to say what it is. */
export const fallbackPhotoGroup = (imageIndexes: number[], type = 'paper'): ClassifiedGroup[] =>
  imageIndexes.length === 0
    ? []
    : [
        {
          subject: '',
          type,
          title: '',
          description: '自动识别没成功，请手动填写科目',
          imageIndexes,
          unread: true,
        },
      ]
