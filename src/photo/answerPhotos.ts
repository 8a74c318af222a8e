import type { Assignment } from '../../common/records/assignment'
import { imageUrl } from '../images/references'
import type { PhotoStageItem } from './PhotoStage'

/** The photos of what the pupil wrote. */
export const answerPhotos = ({
  images,
  title,
}: Pick<Assignment, 'images' | 'title'>): Required<PhotoStageItem>[] =>
  images.after.map((name, at) => ({ src: imageUrl(name), alt: `${title || '作业'} 作答第 ${at + 1} 张` }))
