import { Minus, Plus, X } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode, type Ref } from 'react'
import { createPortal } from 'react-dom'
import type { Rect } from '../chrome/windowMode'
import { Button, IconButton } from '../controls/Button'
import { cx } from '../controls/cx'
import { fittedRect, movedRect, type Size } from './panelRect'
import { followPointer } from '../layers/followPointer'
import styles from './DockPanel.module.css'

const DOCK_MIN_WIDTH = 260
const WIDTH_STEP = 80
/** How far the head is dragged before the column leaves its edge. */
const TEARS_OFF = 5
/** How much of a floating panel stays above the lower edge. */
const HEAD = 60

type DockPanelProps = {
  title?: string
  /** The prefix of its `data-act` names. */
  act?: string
  /** Its share of the width while it is docked, in per cent. */
  dockPct?: number
  /** Without the buttons for its width. */
  compact?: boolean
  fixedSize?: { width: number; height: number }
  /** Above all page content, on the document itself. */
  topLayer?: boolean
  onClose: () => void
  bodyRef?: Ref<HTMLDivElement>
  children: ReactNode
}

/**
 * A column at the right edge that can be dragged loose and docked again. While it is docked, the `data-dock-room`
 * around it has `data-docking`, by which a room can make place. (With `:has()` the browser would look for it anew after
 * every single change inside the room, which makes a large mind map take a minute.)
 */
export function DockPanel(props: DockPanelProps) {
  const {
    title = '本页答疑',
    act = 'askf',
    dockPct = 34,
    compact = false,
    fixedSize,
    topLayer = false,
  } = props
  const { onClose, bodyRef, children } = props
  const panel = useRef<HTMLElement>(null)
  /** Where it floats; nothing while it is docked. */
  const [rect, setRect] = useState<Rect | null>(null)
  /** The share of the width that it was given while it floats. */
  const [pct, setPct] = useState(dockPct)

  const around = (): Size => {
    const parent = panel.current?.offsetParent
    return { w: parent?.clientWidth || window.innerWidth, h: parent?.clientHeight || window.innerHeight }
  }
  const measure = (): Rect => {
    const { offsetLeft: x, offsetTop: y, offsetWidth: w, offsetHeight: h } = panel.current!
    return { x, y, w, h }
  }
  /** Where the place around it begins, which moves when a room no longer makes room for a docked column. */
  const origin = () => panel.current?.offsetParent?.getBoundingClientRect() ?? new DOMRect()
  const move = (from: Rect, dx: number, dy: number) => {
    const space = around()
    setRect(movedRect(from, dx, dy, space, { keep: keptOf(from, space), min: { w: 0, h: 0 } }))
  }
  const widen = (step: number) => {
    const now = rect ?? measure()
    const w = Math.max(DOCK_MIN_WIDTH, Math.min(now.w + step, around().w - 8))
    setRect({ ...now, w, x: Math.max(0, now.x + now.w - w) })
    setPct(Math.round((w / around().w) * 100))
  }

  const floating = rect !== null
  useLayoutEffect(() => {
    const room = floating ? null : panel.current?.closest('[data-dock-room]')
    room?.setAttribute('data-docking', '')
    return () => room?.removeAttribute('data-docking')
  }, [floating])
  useEffect(() => {
    const parent = panel.current?.offsetParent
    if (!floating || !parent || typeof ResizeObserver === 'undefined') return
    let [w, h] = [0, 0]
    const observer = new ResizeObserver(() => {
      const space = around()
      // Out of sight there is no space at all; it is measured again when the panel is seen.
      if (!parent.clientWidth || (space.w === w && space.h === h)) return
      ;[w, h] = [space.w, space.h]
      setRect((now) => now && fittedRect(now, space))
    })
    observer.observe(parent)
    return () => observer.disconnect()
  }, [floating])

  const place = rect
    ? { left: rect.x, top: rect.y, width: rect.w, height: rect.h }
    : (fixedSize ?? { width: `${dockPct}%` })
  const content = (
    <div data-act={`${act}-layer`} className={topLayer ? styles.top : styles.layer}>
      <aside
        ref={panel}
        aria-label={title}
        data-act={`${act}-dock`}
        data-docked={rect ? '0' : '1'}
        data-fixed={fixedSize ? '1' : '0'}
        className={cx(styles.panel, rect ? styles.floating : styles.docked, fixedSize && styles.fixed)}
        style={place}
      >
        <header
          className={styles.head}
          onPointerDown={(event) => {
            if (event.button !== 0 || (event.target as Element).closest('button')) return
            const from = rect ?? measure()
            const start = origin()
            let loose = rect !== null
            followPointer(event, (dx, dy) => {
              // A mere press, such as the second one of a double click that opened the panel, doesn't tear it off.
              if (!loose && Math.abs(dx) + Math.abs(dy) < TEARS_OFF) return
              loose = true
              setPct(Math.round((from.w / around().w) * 100))
              const now = origin()
              move(from, dx + start.left - now.left, dy + start.top - now.top)
            })
          }}
        >
          <h3 data-act={`${act}-title`} title={`${title}（按住可以拖开）`} className={styles.title}>
            {title}
          </h3>
          {!compact && (
            <div className={styles.widths}>
              <IconButton
                size="s"
                label="窄一点（给左边的内容腾地方）"
                data-act={`${act}-smaller`}
                onClick={() => widen(-WIDTH_STEP)}
              >
                <Minus />
              </IconButton>
              <span data-act={`${act}-w`} className={styles.width}>
                {rect ? pct : dockPct}%
              </span>
              <IconButton
                size="s"
                label="宽一点（式子能看全）"
                data-act={`${act}-bigger`}
                onClick={() => widen(WIDTH_STEP)}
              >
                <Plus />
              </IconButton>
              <Button
                disabled={!rect}
                look="plain"
                size="s"
                title="回到贴着右边的默认位置和宽度"
                data-act={`${act}-reset`}
                onClick={() => setRect(null)}
              >
                复位
              </Button>
            </div>
          )}
          <IconButton size="s" label={`收起${title}`} data-act={`${act}-close`} onClick={onClose}>
            <X />
          </IconButton>
        </header>
        <div ref={bodyRef} data-act={`${act}-body`} className={styles.body}>
          {children}
        </div>
      </aside>
    </div>
  )
  return topLayer ? createPortal(content, document.body) : content
}

const keptOf = ({ w }: Rect, space: Size): Size => ({ w: Math.min(w, space.w), h: Math.min(HEAD, space.h) })
