import { Camera } from 'lucide-react'
import type { Assignment } from '../../../common/records/assignment'
import { askConfirm } from '../../app/overlays'
import { MAX_ASSIGNMENT_PHOTOS } from '../../assignment/display'
import { removeAssignmentPhoto } from '../../assignment/photos'
import { Picture } from '../../images/Picture'
import { imageUrl } from '../../images/references'
import { openPhotoFloat } from '../../photo/openPhotoFloat'
import { openPhotoCapture } from '../../register/openRegistration'
import { Button } from '../../ui/controls/Button'
import { ThumbDeleteButton } from '../../ui/controls/ThumbDeleteButton'
import styles from './ContentPane.module.css'

export function BeforePhotos({ assignment }: { assignment: Assignment }) {
  const { images, title } = assignment
  const names = images.before
  const full = names.length >= MAX_ASSIGNMENT_PHOTOS
  const group = names.map((name, at) => ({
    src: imageUrl(name),
    alt: `${title || '作业'} 第 ${at + 1} 张`,
  }))
  const remove = async (at: number) => {
    const sure = await askConfirm({
      title: '删掉这张照片？',
      text: `作前第 ${at + 1} 张照片会被移除。删掉之后要重新拍或重新上传。`,
      okText: '删除',
      danger: true,
    })
    if (sure) await removeAssignmentPhoto(assignment, 'before', at)
  }
  return (
    <section className={styles.section}>
      <header className={styles.head}>
        <h4 data-act="content-photo-title">作前照片</h4>
        <span data-act="content-photo-count" className={styles.faint}>
          {names.length} / {MAX_ASSIGNMENT_PHOTOS} 张
        </span>
      </header>
      {names.length > 0 ? (
        <div className={styles.photos}>
          {names.map((name, at) => (
            <div key={`${at} ${name}`} className={styles.photo}>
              <button
                type="button"
                data-act="content-photo"
                title="点击打开浮窗（可缩放、拖动、多窗对比、在这一组里翻页）"
                onClick={() => openPhotoFloat(group[at]!.src, group[at]!.alt, group)}
              >
                <Picture name={name} alt={group[at]!.alt} />
                <span className={styles.number}>{at + 1}</span>
              </button>
              <ThumbDeleteButton
                act="content-photo-del"
                title={`删掉作前第 ${at + 1} 张照片`}
                onAsk={() => void remove(at)}
              />
            </div>
          ))}
        </div>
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
