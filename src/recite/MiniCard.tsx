import { BUTTONS } from '../../common/names'
import { BookOpen } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { ownPresses } from '../ui/chrome/presses'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { within } from '../ui/floating/panelRect'
import { followPointer } from '../ui/layers/followPointer'
import styles from './MiniCard.module.css'

const MINI_CARD_MARGIN = 8
const DRAG_FROM = 4

type Place = { left: number; top: number }
type MiniCardProps = {
  onBack: () => void
  onFinish: () => void
}

/** A chat, a drawer or a check has its box and the button that sends it there. */
const isRightInUse = () =>
  [...document.querySelectorAll('textarea, [role=dialog]')].some(
    (element) =>
      element.checkVisibility({ visibilityProperty: true }) &&
      element.getBoundingClientRect().right > window.innerWidth / 2,
  )
const LOOK_MS = 300

/** Stands for a practice that waits while the pupil looks at something else. */
export function MiniCard({ onBack, onFinish }: MiniCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<Place>()
  /** On the left, where it covers nothing that is needed. */
  const [aside, setAside] = useState(false)
  useLayoutEffect(() => {
    const look = () => setAside(isRightInUse())
    look()
    // Boxes come and go while the card stays.
    const timer = setInterval(look, LOOK_MS)
    return () => clearInterval(timer)
  }, [])
  const dragged = useRef(false)
  const inside = ({ left, top }: Place): Place => {
    const { offsetWidth = 0, offsetHeight = 0 } = card.current ?? {}
    const fit = (at: number, room: number) => within(at, MINI_CARD_MARGIN, room - MINI_CARD_MARGIN)
    return {
      left: fit(left, window.innerWidth - offsetWidth),
      top: fit(top, window.innerHeight - offsetHeight),
    }
  }
  useEffect(() => {
    const resized = () => setPlace((now) => now && inside(now))
    window.addEventListener('resize', resized)
    return () => window.removeEventListener('resize', resized)
  }, [])
  return createPortal(
    <div
      ref={card}
      className={cx(styles.card, aside && styles.aside)}
      style={place && { ...place, right: 'auto', bottom: 'auto' }}
      {...ownPresses}
    >
      <button
        type="button"
        data-act="recite-mini"
        title="点一下回到全屏继续背；按住可以拖到别处"
        className={styles.back}
        onPointerDown={(press) => {
          dragged.current = false
          const from = card.current!.getBoundingClientRect()
          followPointer(press, (dx, dy) => {
            dragged.current ||= Math.abs(dx) + Math.abs(dy) >= DRAG_FROM
            if (dragged.current) setPlace(inside({ left: from.left + dx, top: from.top + dy }))
          })
        }}
        onClick={({ detail }) => {
          // A key presses it too, with no count; the click that ends a drag doesn't.
          if (!detail || !dragged.current) onBack()
        }}
      >
        <BookOpen aria-hidden />
        <b>背诵已暂停</b>
        <span>全文一起背</span>
        <span>点这张卡片回到全屏继续</span>
        <small>按住卡片可以拖到别处</small>
      </button>
      <Button data-act="recite-mini-close" onClick={onFinish}>
        {BUTTONS.endRecitation}
      </Button>
    </div>,
    document.body,
  )
}
