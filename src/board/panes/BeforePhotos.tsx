/*
 * Shows the photos taken before the work, with their count and a button to take more. It keeps no
 * state: the names come from the assignment, and thumbnails and capture get the whole assignment
 * to act on. The button stands out only while there is neither a photo nor any text, when a photo
 * is the obvious first step.
 */
import { Camera } from 'lucide-react'
import type { Assignment } from '../../../common/records/assignment'
import { MAX_ASSIGNMENT_PHOTOS } from '../../assignment/display'
import { imageUrl } from '../../images/references'
import { openPhotoCapture } from '../../register/openRegistration'
import { Button } from '../../ui/controls/Button'
import { PhotoThumbs } from '../PhotoThumbs'
import styles from './ContentPane.module.css'

export function BeforePhotos({ assignment }: { assignment: Assignment }) {
  const { images, title } = assignment
  const names = images.before
  // At or above the limit, so a list that is already too long disables the button too.
  const full = names.length >= MAX_ASSIGNMENT_PHOTOS
  // Has one entry for each name in the same order, so that positions in both lists agree; the
  // label counts from 1.
  const group = names.map((name, at) => ({
    src: imageUrl(name),
    alt: `${title || '作业'} 第 ${at + 1} 张`,
  }))
  return (
    <section className={styles.section}>
      <header className={styles.head}>
        <h4 data-act="content-photo-title">作前照片</h4>
        <span data-act="content-photo-count" className={styles.faint}>
          {names.length} / {MAX_ASSIGNMENT_PHOTOS} 张
        </span>
      </header>
      {names.length > 0 ? (
        <PhotoThumbs
          assignment={assignment}
          list="before"
          group={group}
          act="content"
          className={styles.photos}
        />
      ) : (
        <p className={styles.faint}>这份作业还没有上传照片。</p>
      )}
      <Button
        wide
        look={names.length === 0 && !assignment.content?.trim() ? 'main' : 'quiet'}
        icon={<Camera aria-hidden />}
        data-act="content-capture"
        data-photos-full={full ? '1' : '0'}
        disabled={full}
        title={full ? `最多 ${MAX_ASSIGNMENT_PHOTOS} 张` : '用摄像头拍作前照片（全屏、所见即所得）'}
        onClick={() => openPhotoCapture(assignment, 'before')}
      >
        拍照上传
      </Button>
    </section>
  )
}
