import type { MarkPoint } from '../../common/records/assignment'
import { useImageUrl } from '../images/references'
import { boundsOf, type Size } from './positions'
import styles from './QuestionCard.module.css'

type QuestionCropProps = { name: string; size: Size; points: readonly MarkPoint[]; no: number }

/** The question as it stands on the paper, with what the pupil wrote, large enough to be read. */
export function QuestionCrop({ name, size, points, no }: QuestionCropProps) {
  const url = useImageUrl(name)
  const { left, right, top, bottom } = boundsOf(points)
  const [width, height] = [right - left, bottom - top]
  if (!(width > 0 && height > 0)) return null
  const percent = (part: number, whole: number) => `${(part / whole) * 100}%`
  return (
    <div
      className={styles.crop}
      style={{ aspectRatio: `${width} / ${height}`, maxWidth: `min(100%, ${width}px)` }}
    >
      <img
        src={url}
        alt={`卷面上的第 ${no} 题`}
        draggable={false}
        style={{
          width: percent(size.w, width),
          left: percent(-left, width),
          top: percent(-top, height),
        }}
      />
    </div>
  )
}
