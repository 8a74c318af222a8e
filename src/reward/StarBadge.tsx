/*
 * Draws earned stars at three levels of detail: the icon of a single rule, a badge with one glyph
 * per star, and a dialog that lists what each rule brought. The badge and the dialog take the same
 * array of numbers, which is matched to STAR_RULES by position. An interactive badge opens the
 * dialog through openOverlay and passes the array and the note along.
 */
import { useId, type ReactNode } from 'react'
import { openOverlay } from '../window/overlays'
import { Overlay } from '../ui/chrome/Overlay'
import { ChromeButton } from '../ui/chrome/ChromeButtons'
import { cx } from '../ui/controls/cx'
import { STAR_GLYPH, STAR_RULES, starRule, starTitle, starTotal, type StarKey } from '../assignment/starRules'
import styles from './StarBadge.module.css'

/**
 * With tip set to false the hover title is left out, so that a surrounding button's own title can
 * show; the label for screen readers stays.
 */
type StarIconProps = { lit: boolean; rule: StarKey; act?: string; tip?: boolean }

/** The star of one rule, lit or still to be earned. */
export function StarIcon({ lit, rule, act, tip = true }: StarIconProps) {
  const label = `${starRule(rule).text}：${lit ? '已点亮' : '未点亮'}`
  return (
    <span
      role="img"
      aria-label={label}
      title={tip ? label : undefined}
      data-act={act}
      data-lit={lit}
      className={cx(styles.icon, lit && styles.lit)}
    >
      {STAR_GLYPH}
    </span>
  )
}

type StarBadgeProps = {
  /**
   * One number for each rule, in the order of STAR_RULES.
   */
  stars: readonly number[]
  act: string
  interactive?: boolean
  /** What the opened details say about them. */
  note?: ReactNode
}

/** The stars of an assignment; an interactive badge opens what they were earned for. */
export function StarBadge({ stars, act, interactive = false, note }: StarBadgeProps) {
  const total = starTotal(stars)
  // Without stars there is no badge, and so no way from here to the details.
  if (total === 0) return null
  const row = Array.from({ length: total }, (_, k) => (
    <span key={k} data-act={`${act}-star-${k + 1}`} aria-hidden>
      {STAR_GLYPH}
    </span>
  ))
  const sum = `这份作业得了 ${total} 颗星`
  // The plain form is an image to screen readers, read as one sentence, while its glyphs are
  // hidden from them.
  if (!interactive) {
    return (
      <span data-act={`${act}-stars`} role="img" aria-label={sum} title={sum} className={styles.badge}>
        {row}
      </span>
    )
  }
  return (
    <button
      type="button"
      data-act={`${act}-stars`}
      aria-label={sum}
      title="点击查看得星明细"
      className={cx(styles.badge, styles.press)}
      onClick={(event) => {
        // Keeps the click from also reaching whatever clickable element the badge sits in.
        event.stopPropagation()
        openOverlay(StarDetailDialog, { stars, note }, 'stars')
      }}
    >
      {row}
    </button>
  )
}

/**
 * The caller gives only stars and note; onClose comes from the overlay that shows the dialog.
 */
type StarDetailProps = Pick<StarBadgeProps, 'stars' | 'note'> & { onClose: () => void }

function StarDetailDialog({ stars, note, onClose }: StarDetailProps) {
  const title = useId()
  const total = starTotal(stars)
  return (
    <Overlay
      level="modal"
      onEscape={onClose}
      onMask={onClose}
      mask={{ 'data-act': 'stars-dialog-mask' }}
      data-act="stars-dialog"
      aria-labelledby={title}
      className={styles.dialog}
    >
      <header className={styles.head}>
        <h2 id={title} data-act="stars-dialog-title">
          {starTitle(total)}
        </h2>
        <ChromeButton data-act="stars-dialog-close" label="关闭" close onClick={onClose} />
      </header>
      <p data-act="stars-dialog-sum" className={styles.sum}>
        这份作业得了 {total} 颗星
      </p>
      <ol data-act="stars-dialog-list" className={styles.rules}>
        {STAR_RULES.map(({ key, text }, k) => {
          // A rule without an entry counts as zero, and fractions are dropped: [2, 0.5] gives 2
          // stars for the first rule and leaves the second and all later ones unlit.
          const got = Math.floor(stars[k] ?? 0)
          return (
            <li
              key={key}
              data-act={`stars-dialog-row-${k + 1}`}
              data-lit={got > 0}
              className={cx(styles.rule, got > 0 && styles.lit)}
              style={{ animationDelay: `${k * 70}ms` }}
            >
              <span aria-hidden className={styles.icon}>
                {STAR_GLYPH}
              </span>
              <span>{text}</span>
              <b>{got > 0 ? `得 ${got} 颗` : '未得星'}</b>
            </li>
          )
        })}
      </ol>
      {note && <div className={styles.note}>{note}</div>}
    </Overlay>
  )
}
