import { Square, Volume2 } from 'lucide-react'
import type { ReactNode } from 'react'
import { Picture } from '../images/Picture'
import { imageUrl, messageImages } from '../images/references'
import { RichReply } from '../rich/RichReply'
import { hasRichBlocks, splitBlocks } from '../rich/replyBlocks'
import { IconButton } from '../ui/controls/Button'
import { FullscreenSign } from '../ui/controls/FullscreenSign'
import { Spinner } from '../ui/controls/Spinner'
import { cx } from '../ui/controls/cx'
import type { DataAttributes } from '../ui/controls/types'
import { openFullscreenViewer, openViewer } from '../viewer/open'
import styles from './Bubble.module.css'
import { displayedText, THINKING_TEXT, type ChatMessage } from '../conversation/messages'

type BubbleProps = DataAttributes & {
  role: ChatMessage['role']
  /** Takes the whole width, for replies with cards. */
  wide?: boolean
  /** It is being read aloud. */
  speaking?: boolean
  interrupted?: boolean
  children: ReactNode
}

/** One thing that was said: the pupil's at the right, the tutor's at the left. */
export function Bubble({ role, wide, speaking, interrupted, children, ...rest }: BubbleProps) {
  const states = [wide && styles.wide, speaking && styles.speaking, interrupted && styles.interrupted]
  return (
    <div className={cx(styles.row, styles[role])}>
      <div {...rest} data-role={role} className={cx(styles.bubble, ...states)}>
        {children}
      </div>
    </div>
  )
}

type SpeakButtonProps = DataAttributes & { speaking: boolean; className?: string; onClick: () => void }

/** Reads a reply aloud, or stops reading it. */
export const SpeakButton = ({ speaking, ...rest }: SpeakButtonProps) => (
  <IconButton {...rest} size="s" label={speaking ? '停止朗读' : '朗读这条回复'}>
    {speaking ? <Square fill="currentColor" /> : <Volume2 />}
  </IconButton>
)

type MessagePhotosProps = {
  message: ChatMessage
  /** What they are called in the viewer, such as 题目截图. */
  name: string
  title: string
  act: string
}

/** The photos of a message; a press shows one in large. */
export function MessagePhotos({ message, name, title, act }: MessagePhotosProps) {
  const photos = messageImages(message)
  if (!photos.length) return null
  const nameOf = (index: number) => (photos.length > 1 ? `${name} ${index + 1}/${photos.length}` : name)
  return (
    <div data-act={act} data-n={photos.length} className={styles.photos}>
      {photos.map((photo, index) => (
        <button
          key={index}
          type="button"
          title={title}
          onClick={() => openViewer({ kind: 'image', src: imageUrl(photo), alt: nameOf(index) })}
        >
          <Picture name={photo} alt={name} />
          <span className={styles.enlarge}>
            <FullscreenSign />
            点击全屏查看
          </span>
        </button>
      ))}
    </div>
  )
}

/** The text of a message as its bubble shows it, and what happens until it is there. */
export function MessageText({ message, emphasize }: { message: ChatMessage; emphasize?: boolean }) {
  const { pending, writing, deepPending, hint } = message
  const text = displayedText(message)
  const waits = deepPending ?? (pending && !text)
  return (
    <>
      {text && (
        <RichReply
          text={text}
          pending={pending ?? writing}
          emphasize={emphasize}
          onFullscreen={openFullscreenViewer}
        />
      )}
      {waits && (
        <div role="status" className={styles.waiting}>
          <Spinner />
          {hint ?? THINKING_TEXT}
        </div>
      )}
    </>
  )
}

/** Whether a message holds a card that needs the whole width. */
export const needsWidth = (message: ChatMessage): boolean => {
  const text = message.role === 'ai' ? displayedText(message) : ''
  return text.includes('```') && hasRichBlocks(splitBlocks(text))
}
