import { useState } from 'react'
import { Thumbnails } from '../ui/controls/Thumbnails'
import styles from './PhotoStage.module.css'

export type PhotoStageItem = { src: string; alt?: string }

type PhotoStageProps = {
  photos: readonly PhotoStageItem[]
  /** The beginning of its `data-act` names. */
  actPrefix?: string
  /** Offers to cut a question out of the photo; it comes as data URL. */
  cropSolve?: { onSolve: (dataUrl: string) => void }
}

/** Photos beside what is said about them, one at a time. */
export function PhotoStage({ photos, actPrefix = 'wm-stage' }: PhotoStageProps) {
  const [at, setAt] = useState(0)
  const photo = photos[at] ?? photos[0]
  return (
    <div data-act={`${actPrefix}-wrap`} data-count={photos.length} className={styles.wrap}>
      {photo && <img src={photo.src} alt={photo.alt ?? ''} className={styles.photo} />}
      {photos.length > 1 && (
        <Thumbnails
          label="作答照片"
          pictures={photos.map(({ src, alt = '' }) => ({ src, alt }))}
          value={at}
          onValue={setAt}
        />
      )}
    </div>
  )
}
