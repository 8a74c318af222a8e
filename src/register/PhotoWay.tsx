import { Camera } from 'lucide-react'
import { useStore } from 'zustand'
import { takePhotos } from '../camera/takePhotos'
import { MAX_ASSIGNMENT_PHOTOS } from '../assignment/display'
import { useIsCheckedByItself } from '../assignment/features'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { takeLostFocus } from '../ui/layers/useFocusInside'
import { EditablePhoto, PhotoGrid } from './PhotoTile'
import { editPhoto, viewPhotos } from './photoTools'
import { Recognising } from './Recognising'
import { doneBoxLabel, type Registration } from './registration'
import styles from './PhotoWay.module.css'

/** The homework comes from its photos. */
export function PhotoWay({ form }: { form: Registration }) {
  const { photos, title, type, reading, unread, unreadWhy, error } = useStore(form.state)
  const checked = useIsCheckedByItself(type)
  const full = photos.length >= MAX_ASSIGNMENT_PHOTOS
  const label = `${title || '作业'} 作前照片`
  const empty = photos.length === 0

  const capture = async () =>
    form.addPhotos(await takePhotos({ max: MAX_ASSIGNMENT_PHOTOS - photos.length, actPrefix: 'rvcap' }))

  const captureButton = (
    <Button
      ref={takeLostFocus}
      look={empty ? 'main' : 'quiet'}
      size={empty ? 'l' : 'm'}
      icon={<Camera aria-hidden size={18} />}
      data-act="capture-before"
      data-first-focus={empty || undefined}
      disabled={full}
      title={full ? `最多 ${MAX_ASSIGNMENT_PHOTOS} 张` : '用摄像头拍作业照片'}
      onClick={() => void capture()}
    >
      拍照上传
    </Button>
  )
  if (empty)
    return (
      <div className={styles.start}>
        <Camera aria-hidden className={styles.sign} />
        {captureButton}
        <p data-act="rv-photo-tip">
          拍摄试卷、练习、抄写等作业内容，
          <br />
          将自动识别科目、标题、类型。
          <br />
          如果该作业已经写完了，请勾选“{doneBoxLabel(checked)}”。
        </p>
      </div>
    )
  return (
    <>
      <PhotoGrid data-act="rv-photo-grid">
        {photos.map((name, index) => (
          <EditablePhoto
            key={`${index} ${name}`}
            name={name}
            act={`before-photo-${index}`}
            alt={`${label} 第 ${index + 1} 张`}
            editAct={`rv-edit-photo-${index}`}
            deleteAct={`del-before-${index}`}
            onView={() => viewPhotos(photos, index, label)}
            onEdit={() => void form.replacePhoto(index, editPhoto(name, index + 1, 'rvphoto'))}
            onDelete={() => form.removePhoto(index)}
          />
        ))}
      </PhotoGrid>
      <div className={styles.more}>
        {captureButton}
        {reading ? (
          <Recognising text="正在识别图片内容（科目、标题、作业内容）…" onSkip={() => form.stopReading()} />
        ) : (
          unread && (
            <Note>
              {`${unreadWhy || '没认出科目和标题'}。在下面填一下就能提交，也可以`}
              <Button look="plain" size="s" data-act="rv-recognize" onClick={() => void form.readPhotos()}>
                再识别一次
              </Button>
            </Note>
          )
        )}
      </div>
      {error && <Problem>{error}</Problem>}
    </>
  )
}
