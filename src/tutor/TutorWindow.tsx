/*
 * Shows a talk in a floating panel and steers it through a `TutorPlayer`. The player holds the
 * position and the playing state; the window reads them through `useStore`, and its buttons call
 * the player's methods, so no progress is kept here. Minimising or leaving only stops the player,
 * while unmounting ends it. Windows share the module variable `giveWay`: one that mounts first
 * calls what the previous one left there, then puts its own closing function in its place.
 */
import { tabName } from '../../common/names'
import { KNOWLEDGE_VARIANTS } from '../assignment/features'
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import type { TutorScript } from '../../common/records/assignment'
import type { FocusTarget } from '../rich/focusTarget'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { FloatingPanel } from '../ui/floating/FloatingPanel'
import type { Size } from '../ui/floating/panelRect'
import { useOnLeaving } from '../ui/layers/here'
import { TutorText } from './TutorText'
import { TutorPlayer } from './TutorPlayer'
import { tutorModeLabel } from './modeLabel'
import styles from './TutorWindow.module.css'

/** The pages that a talk can be about. */
const FOLLOWERS = [
  ...KNOWLEDGE_VARIANTS.filter(({ key }) => key !== 'practice').map(({ label }) => label),
  tabName('lesson', 'paper'),
].join(' / ')

/**
 * Passed to `play` only once the talk is over; a talk that was merely paused gets no position.
 */
const START = { segment: 0, sentence: 0 }
/**
 * The opening size from `place`, 296 wide and at least 320 high, lies above the `min` pair of 280
 * and 260.
 */
const LIMITS = { keep: { w: 200, h: 60 }, min: { w: 280, h: 260 } }

/** Over the day's homework, because the page that it talks about and the pupil's own answers lie beside it. */
const place = (page: Size) => ({
  x: 20,
  y: 84,
  w: 296,
  h: Math.max(320, Math.min(0.92 * page.h, Math.round(0.78 * page.h))),
})

type TutorWindowProps = {
  script: TutorScript
  /** A new number brings the window back into sight. */
  calls: number
  /** Where the talk is; nothing when it no longer wants to be followed, as after closing. */
  onFollow: (target: FocusTarget | null) => void
  /** It was closed by the pupil or gives way to another. */
  onClose: () => void
}

/**
 * Closes the talk that registered last; undefined while none is registered. It only runs that
 * window's `onClose`, so the owner still has to take the window out of the page.
 */
let giveWay: (() => void) | undefined

/** Only one talk is open in the whole window. */
function useOnlyTalk(onClose: () => void): void {
  // Lets the effect below run once per mount and still call the `onClose` of the latest render.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    // A fresh function for each run of the effect, so that its identity tells whose entry
    // `giveWay` holds.
    const leave = () => close()
    giveWay?.()
    giveWay = leave
    return () => {
      // The older window usually unmounts after the newer one has registered. Without the
      // comparison its cleanup would wipe the newer entry, and a third talk would then open beside
      // the second.
      if (giveWay === leave) giveWay = undefined
    }
  }, [])
}

/** Somebody who sits beside the pupil and explains, while the page shows what is meant. */
export function TutorWindow({ script, calls, onFollow, onClose }: TutorWindowProps) {
  // The initialiser runs only on the first render, so one player lasts as long as the window. A
  // later `script` or `onFollow` doesn't reach it; another script needs a new mount.
  const [player] = useState(() => new TutorPlayer(script, onFollow))
  useEffect(() => () => player.end(), [player])
  useOnLeaving(() => player.stop())
  useOnlyTalk(onClose)
  const { playing, over, segment, sentence, follow, heard } = useStore(player.state)
  const segments = player.script.segments
  // `||` makes an empty sentence fall back too, to the first 40 characters of the segment's text.
  // With neither there is nothing, which the line below the buttons shows as an empty string.
  const words = player.sentences[segment]?.[sentence] || segments[segment]?.text?.slice(0, 40)
  // Decides between "继续" and "开始听讲" on the paused button: segment 0, sentence 2 counts as begun, 0
  // and 0 does not. `over` is asked first and wins.
  const begun = segment > 0 || sentence > 0
  return (
    <FloatingPanel
      data-act="tutor-window"
      prefix="tutor"
      title={`🎙 ${tutorModeLabel(script.pane, script.mode)}`}
      calls={calls}
      place={place}
      limits={LIMITS}
      onMinimize={() => player.stop()}
      onClose={onClose}
    >
      <section className={styles.stage}>
        <div className={styles.controls}>
          {playing ? (
            <Button size="l" look="main" wide data-act="tutor-pause" onClick={single(() => player.stop())}>
              ⏸ 暂停
            </Button>
          ) : (
            <Button
              size="l"
              look="main"
              wide
              data-act="tutor-resume"
              onClick={single(() => void player.play(over ? START : undefined))}
            >
              ▶ {over ? '从头再听' : begun ? '继续' : '开始听讲'}
            </Button>
          )}
          <Button
            size="l"
            data-act="tutor-again"
            disabled={!heard}
            title="没听清？把刚才那一句再讲一遍"
            onClick={() => player.again()}
          >
            ↺ 再说一遍
          </Button>
        </div>
        <div className={styles.place}>
          <p data-act="tutor-now" title={playing ? words : undefined} className={styles.now}>
            {playing ? `正在讲：${words ?? ''}` : over ? '讲完了' : '已暂停'}
          </p>
          <p className={styles.position}>
            {segment + 1} / {segments.length} 段{playing && ` · 第 ${sentence + 1} 句`}
          </p>
        </div>
      </section>
      <TutorText player={player} />
      <footer data-act="tutor-follow-bar" className={styles.follow}>
        <Button
          look="plain"
          size="s"
          data-act="tutor-follow-toggle"
          data-on={follow ? '1' : '0'}
          aria-pressed={follow}
          title={`讲课时，让${FOLLOWERS}自动走到正在讲的那一块（并放大到看得清）`}
          onClick={() => player.toggleFollow()}
        >
          🧭 跟随讲解：{follow ? '开' : '关'}
        </Button>
        <Button
          look="plain"
          size="s"
          data-act="tutor-follow-back"
          title="把内容页重新定位到现在正在讲的这一段"
          onClick={() => player.showPlace()}
        >
          ▶ 回到讲解位置
        </Button>
      </footer>
    </FloatingPanel>
  )
}
