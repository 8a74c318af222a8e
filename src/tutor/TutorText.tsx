/*
 * Shows the script of a talk and keeps the current place in view. The player's store gives segment
 * and sentence; each change marks them and runs the effect, which finds the element by its data
 * attributes and scrolls the body, unless the pupil scrolled a moment ago. The buttons start the
 * talk at their segment, and only while it is silent.
 */
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { ModelText } from '../rich/ModelText'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import type { TutorPlayer } from './TutorPlayer'
import { scrollStep } from './scrollStep'
import styles from './TutorText.module.css'

/** How long the text stays where the pupil scrolled it. */
const SCROLL_HOLD_MS = 4000

/** Everything that the talk says, with the sentence that is being spoken lit up. */
export function TutorText({ player }: { player: TutorPlayer }) {
  const { playing, segment, sentence } = useStore(player.state)
  const body = useRef<HTMLDivElement>(null)
  // Not 0: `performance.now()` starts near 0, so the first seconds of the page would count as just
  // scrolled.
  const scrolledAt = useRef(-Infinity)
  const shown = useRef(0)
  // Hung on wheel and touch, not on the scroll event, which the effect's own scrolling would set
  // off too.
  const scrolled = () => (scrolledAt.current = performance.now())

  useEffect(() => {
    const block = body.current?.querySelector(`[data-act="tutor-seg"][data-seg="${segment}"]`)
    if (!body.current || !block) return
    const changed = shown.current !== segment
    // Noted even when the scrolling is held back, so after the hold the next sentence is brought
    // into view, not the whole block.
    shown.current = segment
    if (performance.now() - scrolledAt.current < SCROLL_HOLD_MS) return
    const spoken = playing ? block.querySelector(`[data-sent="${sentence}"]`) : null
    const step = scrollStep(body.current, changed ? { block } : { sentence: spoken })
    if (step) body.current.scrollTop += step
  }, [segment, sentence, playing])

  return (
    <div
      ref={body}
      data-act="tutor-body"
      tabIndex={0}
      role="group"
      aria-label="讲稿"
      className={styles.body}
      onWheel={scrolled}
      onTouchMove={scrolled}
    >
      {player.script.segments.map(({ heading }, at) => (
        <section
          key={at}
          data-act="tutor-seg"
          data-seg={at}
          aria-current={at === segment || undefined}
          className={cx(styles.segment, at === segment && styles.current)}
        >
          <header className={styles.head}>
            <h3>{heading ? <ModelText text={heading} /> : `第 ${at + 1} 段`}</h3>
            <Button
              look="plain"
              size="s"
              data-act="tutor-play-from"
              data-seg={at}
              title="从这一段开始讲"
              disabled={playing}
              className={styles.from}
              onClick={() => void player.play({ segment: at, sentence: 0 })}
            >
              ↺ 从此处开始讲
            </Button>
          </header>
          <p>
            {player.sentences[at]!.map((words, i) => (
              <span
                key={i}
                data-sent={i}
                className={cx(playing && at === segment && i === sentence && styles.spoken)}
              >
                <ModelText text={words} />
              </span>
            ))}
          </p>
        </section>
      ))}
    </div>
  )
}
