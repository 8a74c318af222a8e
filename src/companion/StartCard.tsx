/*
 * Lets the pupil choose a way of working and begin or end a session. StartCard settles which mode
 * is selected and whether the choice is locked, then shows Running or Start beneath the cards.
 * Start checks that the work may begin and sends it one of two ways: recitation opens its own
 * workbench, whose script and logs are written to the assignment's practice, and the other modes
 * go to companion.start. Running reads its figures from the assignment, the camera status from the
 * camera's store, and the stage from the session.
 */
import { BUTTONS, tabName } from '../../common/names'
import { useState } from 'react'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { useNow } from '../window/clock'
import { useJobs } from '../window/jobs'
import { useOverlayOpen } from '../window/overlays'
import { contentGateState } from '../assignment/display'
import { flowOf, useTypeFeatures } from '../assignment/features'
import { isAssignmentDone } from '../../common/assignment/done'
import { useBoardHost } from '../pane/boardHost'
import { openReciteWorkbench, RECITE_OVERLAY } from '../recite/openWorkbench'
import { starRule } from '../assignment/starRules'
import { StarIcon } from '../reward/StarBadge'
import { Button } from '../ui/controls/Button'
import { ChoiceCards } from '../ui/controls/ChoiceCards'
import { cx } from '../ui/controls/cx'
import { Note } from '../ui/controls/Note'
import { useTimed } from '../ui/controls/useTimed'
import { useCompanionNow } from './hooks'
import {
  companionModeLabel,
  companionModesFor,
  companionStartLabel,
  DEFAULT_COMPANION_MODE,
  STOP_WORK,
  type ModeKey,
} from './modes'
import { writePractice } from './practice'
import { COMPANION_MAX_MINUTES, COMPANION_SHOT_MINUTES } from '../assignment/sessionLimits'
import { companionElapsedText, companionStats } from './rules'
import { showStage, useCompanionSession } from './session'
import { companion } from './watch'
import styles from './CompanionPane.module.css'

type StartCardProps = { assignment: Assignment; running: boolean }

/** How to work, and the one button that begins and ends it. */
export function StartCard({ assignment, running }: StartCardProps) {
  const { type, practice, companion: state } = assignment
  const recite = flowOf(type) === 'recite'
  const modes = companionModesFor(type, useTypeFeatures())
  // The saved mode counts for recitation only, and only when the card mounts; later changes come
  // through choose. The || also passes over an empty saved mode.
  const [chosen, setChosen] = useState<string>((recite && practice?.mode) || DEFAULT_COMPANION_MODE)
  // The chosen key may be absent from this type's modes, as when a saved mode is no longer
  // offered. The first mode then stands in, which needs the list to have at least one.
  const selected = modes.find(({ key }) => key === chosen) ?? modes[0]!
  // During a session the cards show the mode it was started with, whatever was chosen here.
  const shown = running ? state?.mode : selected.key
  const busy = useOverlayOpen(RECITE_OVERLAY)
  // Both the switch and its explanation: an empty text leaves the cards enabled, any other
  // disables them and replaces their tooltips. A running session is named before an open
  // recitation.
  const lock = running
    ? `正在做作业——先「${STOP_WORK}」再改方式`
    : busy
      ? `背诵任务还在进行中——先「${BUTTONS.endRecitation}」再改`
      : ''
  // The local state moves the selection at once; recitation also stores the mode, so that the card
  // begins with it when it next mounts.
  const choose = (mode: ModeKey) => {
    setChosen(mode)
    if (recite) writePractice(assignment, () => ({ mode }))
  }
  return (
    <section className={cx(styles.card, running && styles.live)}>
      <ChoiceCards
        label="做作业方式"
        data-act="companion-modes"
        choices={modes.map(({ key, label, desc, hint }) => ({
          value: key,
          label,
          title: lock || desc,
          disabled: !!lock,
          'data-act': `companion-mode-${key}`,
          more: <span data-act={`companion-hint-${key}`}>{hint}</span>,
        }))}
        value={shown}
        onValue={choose}
      />
      {running ? (
        <Running assignment={assignment} />
      ) : (
        <Start assignment={assignment} mode={selected.key} modeLabel={selected.label} busy={busy} />
      )}
    </section>
  )
}

function TimeStar({ assignment }: { assignment: Assignment }) {
  // Scored against the current time, so the star can change while the card stays open; a score of
  // 0 leaves it unlit.
  const lit = starRule('time').score(assignment, [], useNow(), false) > 0
  return <StarIcon lit={lit} rule="time" act="companion-start-star" tip={false} />
}

function Running({ assignment }: { assignment: Assignment }) {
  const stats = companionStats(assignment.companion, useCompanionNow())
  const camera = useStore(companion.camera.state, ({ status }) => status)
  // The session's mode and stage decide on the way back: the button shows only in coach mode with
  // the stage collapsed, and showStage(true) reopens it without starting anything.
  const { mode, stage } = useCompanionSession()
  return (
    <>
      <div data-act="companion-start-row" className={styles.row}>
        <Button
          size="l"
          look="main"
          icon={<TimeStar assignment={assignment} />}
          data-act="companion-stop"
          title="结束这次陪伴（这一次的用时与照片会留进下面的记录）"
          onClick={() => companion.stop()}
        >
          {STOP_WORK}
        </Button>
        {mode === 'coach' && !stage && (
          <Button size="l" data-act="companion-stage" onClick={() => showStage(true)}>
            {`回到「${companionModeLabel('coach', assignment.type)}」`}
          </Button>
        )}
        <div className={styles.state}>
          <strong role="status">{companionElapsedText(stats)}</strong>
          {camera === 'on' && <span>{`相机已开 · 每 ${COMPANION_SHOT_MINUTES} 分钟一张`}</span>}
        </div>
      </div>
      <p className={styles.foot}>
        {`切到别的作业、或切到别的模块，都会自动结束陪伴 · 最长 ${COMPANION_MAX_MINUTES} 分钟（到点自动停止做作业）`}
      </p>
    </>
  )
}

type StartProps = { assignment: Assignment; mode: ModeKey; modeLabel: string; busy: boolean }

function Start({ assignment, mode, modeLabel, busy }: StartProps) {
  const host = useBoardHost()
  const gate = useJobs(({ jobs }) => contentGateState(assignment, jobs))
  const done = isAssignmentDone(assignment)
  const [busyNote, showBusyNote] = useTimed<boolean>(3200)
  const label = companionStartLabel(assignment.type)
  const submit = tabName('submit', assignment.type)
  // Used twice, as the button's tooltip and as the visible note, so both give the same
  // instruction.
  const empty = `还没识别出作业内容——先到「${tabName('content', assignment.type)}」页上传照片并识别`
  // The first reason that applies is the one shown: busy, done, content still being parsed,
  // content empty. A finished assignment whose content is empty is thus told to undo its
  // completion, not to upload photos.
  const title = busy
    ? '已有背诵任务在进行中，先去把它结束掉（或点右下角卡片回去继续）'
    : done
      ? `这份作业已经完成——要重新做，请先到「${submit}」页点「${BUTTONS.undone}」`
      : gate === 'running'
        ? `作业内容正在解析中——等这一轮解析完毕才能开始（要把完整的作业内容带进「${BUTTONS.ask}」）`
        : gate === 'empty'
          ? empty
          : `以「${modeLabel}」${label}`
  // An open recitation doesn't disable the button, so that a click can bring up the note on how to
  // get back to it. That check has to come first, or a second workbench or a session would be
  // started beside the open one. Done and the gate need no check here, as they disable the button.
  const start = () => {
    if (busy) showBusyNote(true)
    else if (mode === 'recite') openWorkbench(assignment, host.askPoint)
    else companion.start(assignment, mode)
  }
  return (
    <div data-act="companion-start-row" data-gate={gate} data-done={done ? '1' : '0'} className={styles.row}>
      <Button
        size="l"
        look={host.leadsOn || busy ? 'quiet' : 'main'}
        icon={<TimeStar assignment={assignment} />}
        data-act="companion-start"
        title={title}
        disabled={done || gate !== 'ok'}
        onClick={start}
      >
        {label}
      </Button>
      {busyNote && (
        <Note data-act="companion-busy-note" title="继续背诵请点右下角那张小卡片">
          已有背诵任务在进行中，点右下角的小卡片就能接着背。
        </Note>
      )}
      {done ? (
        <Note data-act="companion-done-note">
          {`这份作业已完成——要重新做，请先在「${submit}」页点「${BUTTONS.undone}」`}
        </Note>
      ) : (
        gate !== 'ok' && (
          <Note data-act="companion-gate-note">{gate === 'running' ? '作业内容正在解析中...' : empty}</Note>
        )
      )}
      {gate === 'empty' && !done && (
        <Button look="main" data-act="companion-register" onClick={() => host.go('content')}>
          去登记内容
        </Button>
      )}
    </div>
  )
}

function openWorkbench(assignment: Assignment, onAsk: (text: string) => void): void {
  openReciteWorkbench({
    assignment,
    onAsk,
    // The updater gives back just the field that changes, here and for the logs.
    onScript: (script) => writePractice(assignment, () => ({ script })),
    // A run can be logged more than once, and its start time identifies it, so the later log takes
    // the place of the earlier. With logs at 100 and 200, a new one at 100 drops the old, is
    // appended after 200, and the sort puts it back in front.
    onLog: (log) =>
      writePractice(assignment, ({ logs = [] }) => ({
        logs: [...logs.filter(({ at }) => at !== log.at), log].sort((a, b) => a.at - b.at),
      })),
  })
}
