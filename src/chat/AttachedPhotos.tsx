/*
 * Shows the photos waiting to go with the next question, with one line below them saying what
 * comes next. No state is kept here: list, counters and flags come in as props, and a removal goes
 * back to the host as an index. While `reading` is above 0, a busy line stands in place of the
 * ready line and the call's send button is held back.
 */
import { X } from 'lucide-react'
import { Picture } from '../images/Picture'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { Busy } from '../ui/controls/Spinner'
import styles from './ChatInputBar.module.css'

type AttachedPhotosProps = {
  /**
   * The same photo may stand here twice: the key joins index and last 32 characters, so equal
   * entries stay apart.
   */
  photos: readonly string[]
  /** How many more are still being read, and whether the question waits for them. */
  reading: number
  waits: boolean
  calling: boolean
  onRemove: (index: number) => void
  /**
   * Without it a call shows no send button, even when the photos are ready.
   */
  onSend?: () => void
}

/** The photos that go with the next question. */
export const AttachedPhotos = ({
  photos,
  reading,
  waits,
  calling,
  onRemove,
  onSend,
}: AttachedPhotosProps) => (
  <div data-act="attach-preview" data-n={photos.length} className={styles.photos}>
    {photos.map((photo, index) => (
      <span key={`${index} ${photo.slice(-32)}`} className={styles.photo}>
        <Picture name={photo} alt={`待发送第 ${index + 1} 张`} />
        <button
          type="button"
          title={`移除第 ${index + 1} 张`}
          aria-label={`移除第 ${index + 1} 张`}
          data-act={`attach-del-${index}`}
          onClick={single(() => onRemove(index))}
        >
          <X aria-hidden />
        </button>
      </span>
    ))}
    {reading > 0 ? (
      <Busy data-act="attach-reading" className={styles.ready}>
        {waits ? `正在读照片（还有 ${reading} 张），读好就发出去…` : `正在读照片（还有 ${reading} 张）…`}
      </Busy>
    ) : (
      <span className={styles.ready}>
        {calling
          ? '点"发送图片"提交给 AI，或直接开口说话——本次通话的提问都会看着这些图'
          : `图已就绪（${photos.length} 张）：写清要求后发送，也可直接发送（AI 会问你需要做什么）`}
      </span>
    )}
    {calling && onSend && !reading && (
      <Button look="main" title="立即把这些图发给 AI 识别" onClick={onSend}>
        发送图片
      </Button>
    )}
  </div>
)
