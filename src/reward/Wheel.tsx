/*
 * Draws the prize wheel from its props alone and keeps no state. A new `rotation` turns the disc
 * through its CSS transform, and the end of that transition is passed on as `onStop`. Lamps,
 * pointer and hub stand outside the disc, so they stay still while the names turn with it.
 */
import { STAR_GLYPH } from '../assignment/starRules'
import { placeOnWheel, sectorAngle, WHEEL_LABEL_RADIUS, WHEEL_LAMP_RADIUS } from './wheelMath'
import styles from './Wheel.module.css'

const SECTORS = Array.from({ length: 8 }, (_, k) => `var(--wheel-${k + 1})`)
/** More names than this only fit around the disc when each runs outwards. */
const MOST_ACROSS = 7
/**
 * One lamp stands every 30 degrees; the places don't depend on the prizes, so they are worked out
 * once.
 */
const LAMPS = Array.from({ length: 12 }, (_, k) => placeOnWheel(k * 30, WHEEL_LAMP_RADIUS))

type WheelProps = { prizes: readonly string[]; rotation: number; onStop: () => void }

export function Wheel({ prizes, rotation, onStop }: WheelProps) {
  const angle = sectorAngle(prizes.length)
  // With 8 prizes the first middle is 22.5, and its label is tilted by 22.5 - 90 = -67.5 degrees,
  // along the radius.
  const outwards = prizes.length > MOST_ACROSS ? 90 : 0
  // Three prizes fill 0 to 120, 120 to 240 and 240 to 360 degrees; a ninth takes the first colour
  // again.
  const fills = prizes.map((_, k) => `${SECTORS[k % SECTORS.length]} ${k * angle}deg ${(k + 1) * angle}deg`)
  return (
    <div className={styles.wheel}>
      {LAMPS.map((place, k) => (
        <i key={k} className={styles.lamp} style={{ ...place, animationDelay: `${k * 110}ms` }} />
      ))}
      <div
        data-act="reward-disc"
        data-rotation={Math.round(rotation)}
        data-count={prizes.length}
        className={styles.disc}
        style={{ background: `conic-gradient(${fills.join(',')})`, transform: `rotate(${rotation}deg)` }}
        onTransitionEnd={onStop}
      >
        {prizes.map((prize, k) => {
          const middle = (k + 0.5) * angle
          return (
            <span
              key={k}
              data-act={`reward-label-${k + 1}`}
              title={prize}
              className={styles.label}
              style={{ ...placeOnWheel(middle, WHEEL_LABEL_RADIUS), rotate: `${middle - outwards}deg` }}
            >
              {prize}
            </span>
          )
        })}
      </div>
      <i className={styles.pointer} />
      <span aria-hidden className={styles.hub}>
        {STAR_GLYPH}
      </span>
    </div>
  )
}
