/*
 * Shows a geometric figure drawn by GeoGebra from a list of commands, or a note where the build
 * can't draw. `Drawing` hands its host element to `draw`, which loads the script, builds an
 * applet, runs the commands once it is ready and reports a `State` back. Each report is stored
 * with the run it belongs to, so a change of code, size mode or attempt shows the loading state at
 * once. The function that `draw` returns must run before the next drawing uses the same host.
 */
import { memo, useEffect, useRef, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { cx } from '../../ui/controls/cx'
import { Note, Problem } from '../../ui/controls/Note'
import { Busy } from '../../ui/controls/Spinner'
import { cardClass, FullscreenButton } from '../CardHead'
import { canDraw, loadGeoGebraScript, type Applet, type DrawingBoard } from './applet'
import styles from './GeometryCard.module.css'

const OPTIONS = {
  appName: 'geometry',
  showToolBar: false,
  showAlgebraInput: false,
  showMenuBar: false,
  enableRightClick: false,
  enableShiftDragZoom: true,
  // The figure alone.
  perspective: 'G',
}

/**
 * A host without a measured width counts as 520 wide. In large, the height follows the width but
 * not below 320: 1000 gives 720, while 400 would give 288 and gets 320. It is measured once per
 * drawing, so a later change of width doesn't redraw.
 */
function sizeOf(host: HTMLElement, fill: boolean) {
  const width = host.clientWidth || 520
  return { width, height: fill ? Math.max(320, Math.floor(width * 0.72)) : 360 }
}

type State = {
  stage: 'loading' | 'drawn' | 'missing'
  /**
   * Goes with `missing`, but also with `drawn` when a command failed and the figure is incomplete.
   */
  problem?: string
}

/** Draws the commands, one a line, until it is told to stop. */
function draw(host: HTMLElement, code: string, fill: boolean, report: (state: State) => void): () => void {
  // Cleared when the drawing is stopped. Loading can't be cancelled, so whatever comes back later
  // checks this before it draws or reports.
  let current = true
  let applet: Applet | undefined
  let board: Partial<DrawingBoard> | undefined
  const start = async () => {
    const AppletClass = await loadGeoGebraScript()
    if (!current) return
    const made = new AppletClass(
      {
        ...OPTIONS,
        ...sizeOf(host, fill),
        appletOnLoad: (handed) => {
          if (!current) return
          // Releases differ in which of the two takes the commands.
          board = handed?.evalCommand ? handed : made
          // The first command that throws ends the loop. Those before it stay on the board, so the
          // stage is still `drawn`, with the problem shown below the figure.
          try {
            for (const line of code.split('\n')) if (line.trim()) board.evalCommand?.(line.trim())
            report({ stage: 'drawn' })
          } catch (error) {
            const text = error instanceof Error ? error.message : String(error)
            report({ stage: 'drawn', problem: `部分作图指令执行失败：${text}` })
          }
        },
      },
      true,
    )
    // Kept so that the applet can be removed even if it is stopped before `appletOnLoad` has set
    // `board`.
    applet = made
    made.inject(host)
  }
  start().catch((error: unknown) => {
    if (current) report({ stage: 'missing', problem: error instanceof Error ? error.message : String(error) })
  })
  return () => {
    current = false
    // An error from `remove` must not keep the host from being emptied, or the next applet would
    // be put beside the remains of this one.
    try {
      ;(board ?? applet)?.remove?.()
    } catch {
      // It may never have got so far.
    }
    host.replaceChildren()
  }
}

type GeometryCardProps = {
  /** Drawing commands, one a line. */
  code: string
  onFullscreen?: (kind: 'geogebra', code: string) => void
  fill?: boolean
}

/**
 * The check stands outside `Drawing`, so that its hooks and its effect don't run at all where
 * nothing can be drawn.
 */
export const GeometryCard = memo(function GeometryCard(props: GeometryCardProps) {
  if (canDraw()) return <Drawing {...props} />
  return (
    <section className={cardClass(props.fill ?? false)} data-route="geogebra">
      <Note data-act="geogebra-none">这里有一幅几何图，但这个版本不能画图。先看文字讲解吧。</Note>
    </section>
  )
})

function Drawing({ code, onFullscreen, fill = false }: GeometryCardProps) {
  const host = useRef<HTMLDivElement>(null)
  const [attempt, setAttempt] = useState(0)
  // Names one drawing. A retry turns `0 false A=(0,0)` into `1 false A=(0,0)`, so the stored
  // failure no longer matches and the card shows loading without a separate reset.
  const run = `${attempt} ${fill} ${code}`
  const [last, setLast] = useState<State & { run: string }>()
  const { stage, problem }: State = last?.run === run ? last : { stage: 'loading' }

  // `run` is among the dependencies because a retry changes neither `code` nor `fill`. React calls
  // the returned stop function before it draws again and when the card goes.
  useEffect(() => draw(host.current!, code, fill, (state) => setLast({ ...state, run })), [code, fill, run])

  return (
    <section className={cx(cardClass(fill), fill && styles.fill)} data-route="geogebra">
      {/* In large, the window's own title says it. */}
      {!fill && (
        <header className={styles.head}>
          <h3>几何作图（GeoGebra）</h3>
          {onFullscreen && <FullscreenButton onClick={() => onFullscreen('geogebra', code)} />}
        </header>
      )}
      <div className={styles.place}>
        <div ref={host} className={styles.host} data-act="geogebra-host" />
        {stage !== 'drawn' && (
          <div className={styles.over}>
            {stage === 'loading' ? (
              <Busy>GeoGebra 加载中…</Busy>
            ) : (
              <>
                <Problem data-act="geogebra-err">{problem}</Problem>
                <Button onClick={() => setAttempt(attempt + 1)}>再试一次</Button>
              </>
            )}
          </div>
        )}
      </div>
      {stage === 'drawn' && problem && <Problem data-act="geogebra-err">{problem}</Problem>}
    </section>
  )
}
