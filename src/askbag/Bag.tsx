/*
 * Draws content that is already sorted and cut as two halves of buttons: bubbles above, bricks
 * below. The measured width of the upper zone and the open questions go through the layout, which
 * answers with one slot for each bubble in the same order, and with the height of the zone. The
 * headings add the hidden numbers to the drawn ones, and a line at the end says how many are left
 * out. The component changes no question itself: a press goes to the caller, together with the
 * button that was pressed.
 */
import { INTO_BAG } from '../selection/askBag'
import { useLayoutEffect, useMemo, useRef, useState, type CSSProperties, type RefObject } from 'react'
import type { AskBagItem } from '../../common/records/study'
import { Counter } from '../ui/controls/Badge'
import { bagSwell, DONE_BRICK_MAX, type BagContent } from './contents'
import {
  BAG_ZONE_DEFAULT_WIDTH,
  bagBubbleText,
  BUBBLE_FONT_PX,
  layoutBagBubbles,
  OPEN_BUBBLE_MAX,
} from './bubbles'
import { inWords } from '../rich/inWords'
import styles from './Bag.module.css'

/** So many move gently; more would only flicker. */
const FLOATING_MAX = 40

type BagProps = {
  /**
   * Open questions must number OPEN_BUBBLE_MAX at most, as splitBagItems sees to: the layout makes
   * no slots beyond that, and a bubble without one would throw while rendering.
   */
  content: BagContent
  loading: boolean
  /** The question that has just sunk to the bottom. */
  fresh: string | undefined
  bumped: boolean
  /**
   * Gets the pressed button itself, not what was hit inside it, since it is read from
   * currentTarget.
   */
  onPress: (item: AskBagItem, bubble: HTMLElement) => void
}

/** Its bubble holds only the first words of a question. */
function named({ id, text }: AskBagItem) {
  // A bubble shows six characters at most, so the whole question goes into the tooltip and the
  // accessible name, with formulas turned into words as in the bubble.
  const words = inWords(text)
  return { 'data-id': id, title: words, 'aria-label': words }
}

/**
 * Starts from the default width and measures in a layout effect, so that the bubbles are placed
 * for the real width before the browser first paints them. Later changes of size come through the
 * observer.
 */
function useWidth(ref: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(BAG_ZONE_DEFAULT_WIDTH)
  useLayoutEffect(() => {
    const box = ref.current
    // Where there is no ResizeObserver, as in a plain jsdom test, the default width stays.
    if (!box || typeof ResizeObserver === 'undefined') return
    // A box that isn't laid out has a clientWidth of 0; the default then keeps the bubbles from
    // being arranged for a bag without width.
    const measure = () => setWidth(box.clientWidth || BAG_ZONE_DEFAULT_WIDTH)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    return () => observer.disconnect()
  }, [ref])
  return width
}

/** Open questions float at its mouth, mastered ones lie as bricks at its bottom. */
export function Bag({ content, loading, fresh, bumped, onPress }: BagProps) {
  const { open, done, openHidden, doneHidden } = content
  const zone = useRef<HTMLDivElement>(null)
  const width = useWidth(zone)
  // Placing compares bubbles with one another, so it runs again only for another open array or
  // width. A caller that builds a new array at each render loses that.
  const { height, slots } = useMemo(() => layoutBagBubbles(open, width), [open, width])
  // Only drawn questions count here: 50 bricks alone give 50 × 0.35 / 24, about 0.73 of the full
  // bulge, however many more are hidden.
  const { sx, sy } = bagSwell(open.length, done.length)
  return (
    <div className={styles.scroll}>
      <p data-act="agb-tip" className={styles.tip}>
        随时记录零散疑问，各个击破！
      </p>
      <div data-act="agb-bag" data-bump={bumped ? '1' : '0'} className={styles.bag}>
        <div aria-hidden data-act="agb-bag-img" className={styles.picture} style={{ scale: `${sx} ${sy}` }}>
          <span className={styles.strap} />
          <span className={styles.rim} />
          <span className={styles.cloth} />
        </div>
        <section data-act="agb-half-open" className={styles.open}>
          <h2>
            未掌握 {!loading && <Counter calm data-act="agb-open-count" n={open.length + openHidden} />}
          </h2>
          <div
            ref={zone}
            data-act="agb-open-zone"
            data-count={open.length}
            data-many={open.length > FLOATING_MAX ? '1' : '0'}
            className={styles.zone}
            style={{ height, fontSize: BUBBLE_FONT_PX }}
          >
            {open.map((item, at) => {
              // Slots belong to questions by index alone, so open must be mapped in the very order
              // that the layout got.
              const { xPct, top, w, h, rot, dur, delay } = slots[at]!
              // xPct is the centre of the bubble, not its left edge. The delay is zero or
              // negative, which starts the animation partway through: with -3 s of a 4 s round a
              // bubble begins at three quarters, and so they don't all move in step.
              const place = {
                left: `${xPct}%`,
                top,
                width: w,
                height: h,
                rotate: `${rot}deg`,
                animationDuration: `${dur}s`,
                animationDelay: `${delay}s`,
              } satisfies CSSProperties
              // With the id as key a button stays with its question when a new one on top shifts
              // the indexes.
              return (
                <button
                  key={item.id}
                  type="button"
                  data-act="agb-bubble"
                  {...named(item)}
                  className={styles.bubble}
                  style={place}
                  onClick={({ currentTarget }) => onPress(item, currentTarget)}
                >
                  {bagBubbleText(item.text)}
                </button>
              )
            })}
            {!open.length && !loading && (
              <p data-act="agb-empty" className={styles.empty}>
                袋子还空着 —— 在别处选中没懂的那句话，点「{INTO_BAG}」扔进来。
              </p>
            )}
          </div>
        </section>
        <section data-act="agb-half-done" className={styles.done}>
          <h2>
            已掌握 {!loading && <Counter calm data-act="agb-done-count" n={done.length + doneHidden} />}
          </h2>
          <div data-act="agb-done-zone" className={styles.bricks}>
            {done.map((item) => (
              <button
                key={item.id}
                type="button"
                data-act="agb-brick"
                {...named(item)}
                data-fresh={item.id === fresh ? '1' : '0'}
                className={styles.brick}
                onClick={({ currentTarget }) => onPress(item, currentTarget)}
              >
                {bagBubbleText(item.text)}
              </button>
            ))}
          </div>
        </section>
      </div>
      {openHidden + doneHidden > 0 && (
        <p data-act="agb-hidden" className={styles.hidden}>
          {openHidden > 0 && (
            <span>{`还有 ${openHidden} 条未掌握的没画出来（最多 ${OPEN_BUBBLE_MAX} 条）`}</span>
          )}
          {doneHidden > 0 && (
            <span>{`已掌握的最多显示 ${DONE_BRICK_MAX} 块，还有 ${doneHidden} 块在袋底`}</span>
          )}
        </p>
      )}
    </div>
  )
}
