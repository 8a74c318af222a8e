/*
 * Shows the photos of an assignment's answer as numbered thumbnails that open a floating viewer.
 * The position in the group is the thread through everything: it picks the picture, gives the
 * number shown, which is one higher, and tells which photo to remove. Removal waits for the
 * pupil's consent and then goes to the assignment's photo store.
 */
import type { Assignment } from '../../common/records/assignment'
import { askConfirm } from '../app/overlays'
import { removeAssignmentPhoto } from '../assignment/photos'
import { answerPhotos } from '../board/answerPhotos'
import { Picture } from '../images/Picture'
import { openPhotoFloat } from '../photo/openPhotoFloat'
import { ThumbDeleteButton } from '../ui/controls/ThumbDeleteButton'
import styles from './AnswerPhotos.module.css'

/** The photos of what the pupil wrote, each with a way to take it back. */
export function AnswerPhotos({ assignment }: { assignment: Assignment }) {
  // The index into this group is also used on images.after, so both lists must keep the same order
  // and length.
  const group = answerPhotos(assignment)
  const remove = async (at: number) => {
    const sure = await askConfirm({
      title: '删掉这张照片？',
      text: `作答第 ${at + 1} 张照片会被移除。删掉之后要重新拍或重新上传。`,
      okText: '删除',
      danger: true,
    })
    // The index was fixed when the button was drawn, while the question may stay open for long.
    if (sure) await removeAssignmentPhoto(assignment, 'after', at)
  }
  return (
    <section data-act="submit-photos" aria-label="作答照片" className={styles.photos}>
      {group.map(({ src, alt }, at) => (
        <div key={`${at} ${src}`} className={styles.photo}>
          <button
            type="button"
            data-act="submit-photo"
            title="点击打开浮窗（可缩放、拖动、多窗对比、在这一组里翻页）"
            onClick={() => openPhotoFloat(src, alt, group)}
          >
            <Picture name={assignment.images.after[at]!} alt={alt} />
            <span className={styles.number}>{at + 1}</span>
          </button>
          <ThumbDeleteButton
            act="submit-photo-del"
            title={`删掉作答第 ${at + 1} 张照片`}
            onAsk={() => void remove(at)}
          />
        </div>
      ))}
    </section>
  )
}
