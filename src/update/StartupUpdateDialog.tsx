/*
 * Asks once per page load whether there is a newer version and, if so, leads through download and
 * installation in one dialog. `found` holds the answer and `phase` the step; nothing is drawn
 * until the answer is in and the phase has left `idle`. The main button runs `update`, which goes
 * through `downloading` and `installing`, or ends in `fail`, from where the same function can be
 * started again.
 */
import { useEffect, useState } from 'react'
import type { UpdateCheckResult } from '../../common/records/shell'
import { bridge } from '../bridge'
import { Overlay } from '../ui/chrome/Overlay'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Progress } from '../ui/controls/Progress'
import { Busy } from '../ui/controls/Spinner'
import { downloadUpdate, installUpdate } from './install'
import styles from './StartupUpdateDialog.module.css'

const UPDATE = '立即更新'

type Phase =
  | { name: 'idle' | 'prompt' | 'installing' }
  | { name: 'downloading'; percent: number }
  | { name: 'fail'; error: string }

const MANUAL = '手动下载安装包'

/**
 * Kept outside the component so that a second mount, or an effect run twice by React's strict
 * mode, does not ask again. It is set before the answer comes and stays set after a failure, so an
 * offline start is not followed by another check until the page loads anew.
 */
let checked = false

/** Tells once after a start that there is a newer version. Nothing is downloaded before somebody wants it. */
export function StartupUpdateDialog() {
  const [found, setFound] = useState<UpdateCheckResult | null>(null)
  const [phase, setPhase] = useState<Phase>({ name: 'idle' })

  useEffect(() => {
    if (checked) return
    checked = true
    bridge.checkForUpdate().then(
      (answer) => {
        // An answer that carries an error ends as quietly as a rejected call; only a named newer
        // version opens the dialog.
        if (!answer || answer.error || !answer.hasUpdate || !answer.latestVersion) return
        setFound(answer)
        setPhase({ name: 'prompt' })
      },
      // Being offline is no news.
      () => {},
    )
  }, [])

  // Also serves the retry, which starts with the download again even if only the installation
  // failed. Leaving `prompt` or `fail` takes the buttons away, so they can't start a second run
  // beside this one.
  const update = async () => {
    setPhase({ name: 'downloading', percent: 0 })
    const downloaded = await downloadUpdate((percent) => setPhase({ name: 'downloading', percent }))
    if (!downloaded.ok) return setPhase({ name: 'fail', error: downloaded.error })
    setPhase({ name: 'installing' })
    // `installUpdate` waits 180 ms first, which lets the `installing` text appear. On success the
    // phase stays, as the application is about to end.
    const installed = await installUpdate(MANUAL)
    if (!installed.ok) setPhase({ name: 'fail', error: installed.error })
  }

  // `idle` is the phase before an answer and again after the update was put off.
  if (!found || phase.name === 'idle') return null
  const { currentVersion, latestVersion, releaseDate, releaseNotes, downloadUrl } = found
  const asks = phase.name === 'prompt' || phase.name === 'fail'
  // Given for both Escape and the mask, so neither puts the update off. That takes the button,
  // which is absent while downloading or installing.
  const stay = () => {}
  return (
    <Overlay
      level="update"
      onEscape={stay}
      onMask={stay}
      mask={{ 'data-act': 'startup-update-mask' }}
      data-act="startup-update-box"
      aria-label="发现新版本"
      className={styles.box}
    >
      <Badge tone="accent" data-act="startup-update-badge">
        有新版本
      </Badge>
      <h2>Pelomi可以升级了</h2>
      <p data-act="startup-update-ver" className={styles.versions}>
        当前版本 {currentVersion || '—'}
        <span aria-hidden>→</span>
        <b>最新版本 {latestVersion || '—'}</b>
        {releaseDate && <span>发布于 {releaseDate}</span>}
      </p>
      {releaseNotes && (
        <pre data-act="startup-update-notes" tabIndex={0} className={styles.notes}>
          {releaseNotes}
        </pre>
      )}
      {phase.name === 'downloading' && (
        <div data-act="startup-update-progress">
          <Progress label={`正在下载更新… ${phase.percent}%`} value={phase.percent} />
          <p className={styles.hint}>下载完成后会自动安装并重启，这段时间请不要关闭软件。</p>
        </div>
      )}
      {phase.name === 'installing' && (
        <Busy data-act="startup-update-installing">
          下载完成，正在安装并自动重启…（约半分钟，请不要关闭电脑）
        </Busy>
      )}
      {phase.name === 'fail' && (
        <p role="alert" data-act="startup-update-error" className={styles.error}>
          {phase.error}
        </p>
      )}
      {phase.name === 'prompt' && (
        <p data-act="startup-update-hint" className={styles.hint}>
          点「{UPDATE}」后会自动下载、自动安装并自动重启；也可以先不更新，继续用现在这版。
        </p>
      )}
      {asks && (
        <div className={styles.buttons}>
          {downloadUrl && (
            <a data-act="startup-update-manual" href={downloadUrl} target="_blank" rel="noreferrer">
              {MANUAL}
            </a>
          )}
          <Button data-act="startup-update-later" onClick={() => setPhase({ name: 'idle' })}>
            先不更新
          </Button>
          {phase.name === 'fail' ? (
            <Button look="main" data-act="startup-update-retry" onClick={() => void update()}>
              重试
            </Button>
          ) : (
            <Button look="main" data-first-focus data-act="startup-update-now" onClick={() => void update()}>
              {UPDATE}
            </Button>
          )}
        </div>
      )}
    </Overlay>
  )
}
