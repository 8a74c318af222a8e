/*
 * Draws the pictures and status words that arrive through two subscriptions on window.camAPI. What
 * is visible follows from two strings: no frame gives the waiting text, a frame gives the picture,
 * and a frame with a state gives the picture with a note.
 */
import { useEffect, useState } from 'react'
import type { CamAPI } from '../../common/bridge/tables'
import { Button } from '../ui/controls/Button'
import styles from './CameraWindowPage.module.css'

/**
 * An empty label in the query falls back as well, since || is used and not ??.
 */
const CAMERA_WINDOW_LABEL = new URLSearchParams(location.search).get('label') || '边做边问'

/** The companion's camera as a small window of its own; it shows what the main window sends. */
export function CameraWindowPage() {
  // Without the bridge nothing is subscribed, so the initial notice stays on the page.
  const api = window.camAPI as CamAPI | undefined
  const [frame, setFrame] = useState('')
  const [state, setState] = useState(api ? '正在连接摄像头…' : '这一页只能在应用的摄像头小窗里打开')
  useEffect(() => {
    if (!api) return
    const ends = [
      api.onFrame((picture) => {
        // Each frame wipes the state, so a note over the picture was reported after the latest
        // frame.
        setFrame(picture)
        setState('')
      }),
      api.onState(setState),
    ]
    // Each subscription returns the function that ends it.
    return () => ends.forEach((end) => end())
  }, [api])
  return (
    <main data-act="camwin" data-live={frame ? 1 : 0} className={styles.page}>
      <div className={styles.stage}>
        {frame ? (
          <img data-act="camwin-img" src={frame} alt="摄像头实时画面" />
        ) : (
          <p data-act="camwin-ph">{state || '等待画面…'}</p>
        )}
        {frame && state && <p className={styles.note}>{state}</p>}
      </div>
      <footer className={styles.bar}>
        <span data-act="camwin-title">摄像头 · {CAMERA_WINDOW_LABEL}</span>
        <Button
          size="s"
          data-act="camwin-close"
          title="关掉这个小窗（作业照旧在写，不是停止做作业）"
          onClick={() => void api?.close()}
        >
          关闭
        </Button>
      </footer>
    </main>
  )
}
