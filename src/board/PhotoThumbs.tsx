/*
 * Lays out one photo list of a homework as numbered thumbnails that open in a floating viewer or
 * can be deleted after a question. The position in the list ties everything together: it selects
 * the image name, forms the label and tells the removal which photo is meant. For that reason
 * group must have the same order and length as assignment.images[list].
 */
import type { ComponentProps } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { askConfirm } from '../window/overlays'
import { removeAssignmentPhoto, type PhotoList } from '../assignment/photos'
import { Picture } from '../images/Picture'
import { openPhotoFloat } from '../photo/openPhotoFloat'
import type { PhotoStageItem } from '../photo/PhotoStage'
import { cx } from '../ui/controls/cx'
import { ThumbDeleteButton } from '../ui/controls/ThumbDeleteButton'
import type { DataAttributes } from '../ui/controls/types'
import styles from './PhotoThumbs.module.css'

type PhotoThumbsProps = ComponentProps<'section'> &
  DataAttributes & {
    assignment: Assignment
    list: PhotoList
    /** The same photos for the large view. */
    group: readonly Required<PhotoStageItem>[]
    /** Begins the `data-act` names. */
    act: string
  }

/** The photos of a homework before or after the work; each opens large, and can be taken away. */
export function PhotoThumbs({ assignment, list, group, act, className, ...rest }: PhotoThumbsProps) {
  // Positions count from 0 and names from 1, so position 0 of the before list is called 作前第 1 张照片.
  const nameOf = (at: number) => `${list === 'before' ? '作前' : '作答'}第 ${at + 1} 张照片`
  const remove = async (at: number) => {
    const sure = await askConfirm({
      title: '删掉这张照片？',
      text: `${nameOf(at)}会被移除。删掉之后要重新拍或重新上传。`,
      okText: '删除',
      danger: true,
    })
    // The removal goes by position, not by file name, so it relies on the list keeping its order
    // while the question is open.
    if (sure) await removeAssignmentPhoto(assignment, list, at)
  }
  // The key joins position and source, which keeps keys distinct even when the same source occurs
  // twice.
  return (
    <section {...rest} className={cx(styles.photos, className)}>
      {group.map(({ src, alt }, at) => (
        <div key={`${at} ${src}`} className={styles.photo}>
          <button
            type="button"
            data-act={`${act}-photo`}
            title="点击打开浮窗（可缩放、拖动、多窗对比、在这一组里翻页）"
            onClick={() => openPhotoFloat(src, alt, group)}
          >
            <Picture name={assignment.images[list][at]!} alt={alt} />
            <span className={styles.number}>{at + 1}</span>
          </button>
          <ThumbDeleteButton
            act={`${act}-photo-del`}
            title={`删掉${nameOf(at)}`}
            onAsk={() => void remove(at)}
          />
        </div>
      ))}
    </section>
  )
}
