import {
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
  type ComponentProps,
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
} from 'react'
import { createPortal } from 'react-dom'
import { FLOATING_PILL, MinimizedPill } from '../chrome/MinimizedPill'
import { PanelChromeButtons } from '../chrome/PanelChromeButtons'
import { stop } from '../chrome/presses'
import { CallsContext, useFloatWindowMode, type Rect } from '../chrome/windowMode'
import { cx } from '../controls/cx'
import { followPointer } from '../layers/followPointer'
import { useHere } from '../layers/here'
import { useEscape } from '../layers/useEscape'
import { useFocusInside } from '../layers/useFocusInside'
import { dropPanel, raisePanel, useFloatingOrder } from './order'
import { fittedRect, movedRect, resizedRect, type PanelLimits, type Size } from './panelRect'
import styles from './FloatingPanel.module.css'

type FloatingPanelProps = Omit<ComponentProps<'section'>, 'title'> & {
  title: string
  /** Begins the marks of the title bar, the grip, the buttons and the pill. */
  prefix: string
  /** Its first place; moving, resizing and the modes are the panel's own business. */
  place: (page: Size) => Rect
  limits: PanelLimits
  startFull?: boolean
  /** A new number brings it back into sight: to the front, and out of its pill. */
  calls?: number
  /** Beside the title. */
  more?: ReactNode
  onMinimize?: () => void
  onClose: () => void
}

const pageSize = (): Size => ({ w: window.innerWidth, h: window.innerHeight })

/** A window above the page that leaves the page usable: it is dragged, resized, maximised and minimised. */
export function FloatingPanel({
  title,
  prefix,
  place,
  limits,
  startFull,
  calls: given,
  more,
  onMinimize,
  onClose,
  className,
  children,
  ...rest
}: FloatingPanelProps) {
  const id = useId()
  const called = useContext(CallsContext)
  const calls = given ?? called
  const box = useRef<HTMLElement>(null)
  const [rect, setRect] = useState(() => place(pageSize()))
  const state = useFloatWindowMode(startFull ? 'full' : 'normal')
  const level = useFloatingOrder(({ order }) => Math.max(0, order.indexOf(id)))
  const active = useFloatingOrder((floating) => floating.active === id)

  useLayoutEffect(() => {
    raisePanel(id)
    return () => dropPanel(id)
  }, [id])
  const [answered, setAnswered] = useState(calls)
  if (answered !== calls) {
    setAnswered(calls)
    state.reopen()
  }
  useLayoutEffect(() => {
    if (calls) raisePanel(id)
  }, [id, calls])
  const here = useHere()
  // Out of sight it must not be what Escape closes.
  useEscape(onClose, 'floating', active && !state.isMin)
  // While it lies there untouched, the key closes neither this window nor what is below it.
  useEscape(() => {}, 'modal', !active && !state.isMin)
  useFocusInside(box, !state.isMin)

  useEffect(() => {
    const resized = () => setRect((now) => fittedRect(now, pageSize()))
    // A press in a frame never reaches this page; all it sees is that the frame took the focus.
    const left = () => {
      if (box.current?.contains(document.activeElement)) raisePanel(id)
    }
    window.addEventListener('resize', resized)
    window.addEventListener('blur', left)
    return () => {
      window.removeEventListener('resize', resized)
      window.removeEventListener('blur', left)
    }
  }, [id])

  const minimize = () => {
    state.leaveNormal(rect)
    if (!state.isMin) onMinimize?.()
    state.toggleMin()
  }
  const maximize = () => {
    state.leaveNormal(rect)
    state.toggleMax()
  }
  const key = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') event.stopPropagation()
  }

  return createPortal(
    <>
      <section
        role="dialog"
        aria-label={title}
        tabIndex={-1}
        {...rest}
        ref={box}
        data-float-mode={state.mode}
        className={cx(styles.panel, styles[state.mode], !here && styles.min, className)}
        style={
          {
            '--level': level,
            left: rect.x,
            top: rect.y,
            width: rect.w,
            height: rect.h,
          } as CSSProperties
        }
        onPointerDownCapture={() => raisePanel(id)}
        onPointerDown={stop}
        onMouseDown={stop}
        onTouchStart={stop}
        onClick={stop}
        onKeyDown={key}
      >
        <header
          data-act={`${prefix}-drag`}
          className={styles.head}
          onPointerDown={(event) => {
            if (state.mode !== 'normal') return
            followPointer(event, (dx, dy) => setRect(movedRect(rect, dx, dy, pageSize(), limits)))
          }}
          onDoubleClick={(event) => {
            if (!(event.target as Element).closest('button')) maximize()
          }}
        >
          <h2 className={styles.title} title={title}>
            {title}
          </h2>
          {more}
          <PanelChromeButtons
            prefix={prefix}
            mode={state.mode}
            onMin={minimize}
            onMax={maximize}
            onClose={onClose}
          />
        </header>
        <div className={styles.body}>{children}</div>
        {!state.isFull && (
          <div
            data-act={`${prefix}-resize`}
            title="拖动调整高宽"
            className={styles.grip}
            onPointerDown={(event) => {
              const page = pageSize()
              followPointer(event, (dx, dy) => setRect(resizedRect(rect, dx, dy, page, limits)))
            }}
          />
        )}
      </section>
      {state.isMin && (
        <MinimizedPill
          title={title}
          className={FLOATING_PILL}
          restoreAct={`${prefix}-restore`}
          onRestore={() => {
            raisePanel(id)
            state.restore()
          }}
          onClose={onClose}
        />
      )}
    </>,
    document.body,
  )
}
