/*
 * Draws the row of buttons above one page of the study window, with a short word on how its
 * request stands. It keeps no state: the page's state and the reading flag come in as props, and
 * each press goes out through a callback. Stop and write again share one spot, depending on
 * whether a request is running.
 */
import { Button } from '../../ui/controls/Button'
import { Problem } from '../../ui/controls/Note'
import { single } from '../../ui/controls/single'
import { Busy } from '../../ui/controls/Spinner'
import { WRITE_AGAIN, type MasterPageState } from './MasterStudy'
import type { MasterPage } from './prompts'
import styles from './WrongMasterWindow.module.css'

type MasterPageToolsProps = {
  page: MasterPage
  state: MasterPageState
  /** This page is being read aloud. */
  reading: boolean
  onStop: () => void
  onWrite: () => void
  /**
   * Starts reading aloud from the beginning of the page; `onSilence` ends it from the same button.
   */
  onRead: () => void
  onSilence: () => void
  onAsk: () => void
}

/** What can be done with a page, and how it stands. */
export function MasterPageTools(props: MasterPageToolsProps) {
  const { page, state, reading, onStop, onWrite, onRead, onSilence, onAsk } = props
  const { text, running, error, stopped } = state
  // The exercises say in their own place what went wrong, with the button that helps.
  const here = page !== 'drill'
  // Reading can be started only with a finished text, but stopped at any time, even while the page
  // is being written anew. An error is named before a stop. Both make the rewrite button stand
  // out, except on the exercise page, which offers its own.
  return (
    <div data-act={`wm-tools-${page}`} className={styles.tools}>
      <div className={styles.buttons}>
        <Button
          size="s"
          data-act="wm-read"
          title={reading ? '停止朗读' : '从开头朗读这一页'}
          disabled={!reading && (!text || running)}
          onClick={reading ? onSilence : onRead}
        >
          {reading ? '■ 停止朗读' : '🔊 朗读'}
        </Button>
        <Button
          size="s"
          data-act="wm-ask-open"
          title="就这一页的讲解追问，问什么它都知道你在说哪一步"
          onClick={onAsk}
        >
          💬 本页答疑
        </Button>
        <span className={styles.state}>
          {running ? (
            <Busy data-act="wm-state">正在讲…</Busy>
          ) : error ? (
            <span data-act="wm-state" data-bad="1">
              没讲成
            </span>
          ) : (
            stopped && <span data-act="wm-state">已停止</span>
          )}
        </span>
        {running ? (
          <Button size="s" data-act="wm-stop" onClick={single(onStop)}>
            停止
          </Button>
        ) : (
          <Button
            size="s"
            look={here && (error || stopped) ? 'main' : 'plain'}
            data-act="wm-regen"
            title="重新讲一遍（会重新请求，之前的稿子被覆盖）"
            onClick={single(onWrite)}
          >
            {WRITE_AGAIN}
          </Button>
        )}
      </div>
      {here && error && <Problem>{error}</Problem>}
    </div>
  )
}
