import { bagRowRange } from './bubbles'
import styles from './Bag.module.css'

/** The side of the bag from its mouth down, along which the bubbles keep inside. */
const side = Array.from({ length: 21 }, (_, at) => [bagRowRange(at, 0, 20, 100)[1], at * 5] as const)
const points = [...side, ...side.map(([x, y]) => [100 - x, y] as const).toReversed()]
const outline = `M${points.map(([x, y]) => `${x.toFixed(2)} ${y}`).join('L')}`

/** The bag behind the questions: rim, cloth as high as their zone, and a bottom that takes the rest. */
export const BagPicture = ({ openHeight, scale }: { openHeight: number; scale: string }) => (
  <div aria-hidden data-act="agb-bag-img" className={styles.picture} style={{ scale }}>
    <span className={styles.strap} />
    <span className={styles.rim} />
    <svg
      viewBox="0 0 100 100"
      preserveAspectRatio="none"
      className={styles.cloth}
      style={{ height: openHeight }}
    >
      <path d={outline} vectorEffect="non-scaling-stroke" />
    </svg>
    <span className={styles.bottom} />
  </div>
)
