import { IconButton } from './Button'
import { single } from './single'
import styles from './ThumbDeleteButton.module.css'

type ThumbDeleteButtonProps = {
  /** Deletes the photo, or asks first. */
  onAsk: () => void
  act?: string
  title?: string
}

/** The small cross in the corner of a photo's thumbnail, which has to be `position: relative`. */
export const ThumbDeleteButton = ({
  onAsk,
  act = 'photo-del',
  title = '删掉这张照片',
}: ThumbDeleteButtonProps) => (
  <IconButton
    size="s"
    data-act={act}
    label={title}
    className={styles.cross}
    onClick={(event) => {
      // The thumbnail under it would open the photo.
      event.preventDefault()
      event.stopPropagation()
      single(onAsk)(event)
    }}
  >
    ×
  </IconButton>
)
