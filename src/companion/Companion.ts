/**
 * Somebody beside the pupil while he works on one assignment: silent, with a clock and a photo now and then, or as a
 * coach who can be asked. At most one session runs in the window, and everything it opened is let go when it ends.
 */
import { createStore } from 'zustand'
import type { Assignment, CompanionMode, CompanionShot } from '../../common/records/assignment'
import { hoursMinutes } from '../../common/time/labels'
import { tell } from '../window/overlays'
import { showToast } from '../window/toast'
import { CameraStream, describeCameraError, type OpenCamera } from '../camera/CameraStream'
import { currentCameraView } from '../camera/useCameraView'
import { useDay } from '../assignment/day'
import { markParentSummaryDirty } from '../window/summaryDirty'
import type { PlayClip } from '../voice/clip'
import { endVoice } from '../voice/hold'
import type { OpenMicrophone } from '../voice/microphone'
import { Speaker } from '../voice/Speaker'
import { CameraWindow } from './CameraWindow'
import { CoachTalk, companionId } from './CoachTalk'
import { enterFullScreen, leaveFullScreen } from '../window/fullScreen'
import {
  COMPANION_MAX_MINUTES,
  COMPANION_SHOT_INTERVAL_MS,
  companionMaxMs,
} from '../assignment/sessionLimits'
import { leaveSession, seeSession, sessionEnd } from '../assignment/sessionSeen'
import { starRule } from '../assignment/starRules'
import { settleStars } from '../assignment/stars'
import { steadyClock } from '../assignment/steadyClock'
import { companionModeLabel, companionStartLabel } from './modes'
import { photograph } from './photograph'
import { ProcessPhotos } from './ProcessPhotos'
import type { CompanionRecords } from './records'
import {
  COACH_OPENING_LINE,
  COMPANION_START_LINE,
  COMPANION_STOP_LINE,
  companionElapsedMs,
  isCompanionRunning,
  isSameShot,
  toCompanionLogEntry,
  upsertCompanionLog,
} from './rules'
import { useCompanionSession } from './session'
import { ticking, type Ticking } from './ticking'

const TICK_MS = 1000
const NO_PICTURE = '摄像头没打开：这一窗不会有画面'

const openCamera: OpenCamera = (video) =>
  navigator.mediaDevices.getUserMedia({
    video: { ...video, frameRate: { ideal: 10, max: 15 } },
    audio: false,
  })

/** Without a camera the session goes on, so that is what the pupil has to know. */
function describeCamera(error: unknown): string {
  const { name } = (error ?? {}) as Partial<Error>
  if (name === 'NotAllowedError')
    return '摄像头权限被拒绝，陪伴没法记录过程（可在系统设置里允许本应用使用摄像头）'
  if (name === 'NotFoundError') return '没检测到摄像头：陪伴照样计时与督导，只是不记录照片'
  return describeCameraError(error)
}

/** The pupil comes back to it much later, so it has to wait for him. */
const tellSlept = ({ type }: Assignment, endedAt: number) =>
  void tell(
    '电脑刚才睡着了',
    `做作业的时间记到 ${hoursMinutes(new Date(endedAt))} 为止。要接着写，再点一次「${companionStartLabel(type)}」就行。`,
  )

interface CompanionDevices {
  camera?: OpenCamera
  microphone?: OpenMicrophone
  play?: PlayClip
  ticking?: Ticking
  photograph?: typeof photograph
}

interface Session {
  assignment: () => Assignment
  clock: () => number
  photos: ProcessPhotos
  stopClock: () => void
  /** The star for its time is in the balance. */
  settled?: boolean
}

export class Companion {
  /** The clock of the running session. */
  readonly state = createStore(() => ({ now: Date.now() }))
  readonly camera: CameraStream
  readonly speaker: Speaker
  readonly talk: CoachTalk
  readonly #window: CameraWindow
  readonly #ticking: Ticking
  readonly #photograph: typeof photograph
  #session: Session | undefined

  constructor(
    readonly records: CompanionRecords,
    devices: CompanionDevices = {},
  ) {
    this.#ticking = devices.ticking ?? ticking
    this.#photograph = devices.photograph ?? photograph
    this.camera = new CameraStream(devices.camera ?? openCamera, describeCamera)
    this.speaker = new Speaker(undefined, devices.play)
    this.talk = new CoachTalk(records, this.speaker, devices.microphone)
    this.#window = new CameraWindow(this.#ticking, () => this.camera.video)
    this.camera.state.subscribe(({ status }) => {
      if (status === 'error') this.#window.say(NO_PICTURE)
    })
    records.onGone = (id) => {
      if (id === this.runningId) this.stop()
    }
  }

  /** The assignment that the session runs on; empty without one. */
  get runningId(): string {
    return this.running?.id ?? ''
  }

  /** The same as it is by now. */
  get running(): Assignment | undefined {
    return this.#session?.assignment()
  }

  start(given: Assignment, mode: Exclude<CompanionMode, 'off'>): void {
    this.#end()
    const { id, type } = given
    const assignment = () =>
      this.records.of(useDay.getState().assignments.find((one) => one.id === id) ?? given)
    this.settle(assignment())
    const clock = steadyClock()
    const now = clock()
    seeSession(now, now)
    this.records.write(id, {
      companion: { mode, startedAt: now, plannedMinutes: null, shots: [], asks: [] },
    })
    const photos = new ProcessPhotos(
      this.records,
      assignment,
      () => this.#photograph(this.camera.video),
      (shot) => this.#tellProgress(shot),
    )
    const session: Session = {
      assignment,
      clock,
      photos,
      stopClock: this.#ticking(TICK_MS, () => this.#tick()),
    }
    this.#session = session
    this.state.setState({ now })
    useCompanionSession.setState({ assignmentId: id, mode, stage: mode === 'coach' })
    markParentSummaryDirty(id)

    // A call elsewhere on the page would go on unseen, and its end would cut the opening line off.
    endVoice()
    if (mode === 'silent') {
      void enterFullScreen()
      this.#window.open({ onTop: true, label: companionModeLabel(mode, type) })
    }
    void this.openCamera().then((on) => {
      if (!on && this.#session === session && mode === 'silent')
        showToast('摄像头没打开：这次陪伴只记录时间，不拍照片')
    })
    if (mode === 'coach') {
      this.talk.begin(assignment, clock)
      this.talk.toggleCall()
    }
    this.speaker.speak(mode === 'coach' ? COACH_OPENING_LINE : COMPANION_START_LINE, companionId('start-'), {
      aside: true,
    })
  }

  /** Also for the pupil who has just plugged the camera in. Answers whether it shows a picture. */
  async openCamera(): Promise<boolean> {
    await this.camera.start(currentCameraView().deviceId, true)
    return this.camera.state.getState().status === 'on'
  }

  stop(): void {
    if (this.#end()) this.speaker.speak(COMPANION_STOP_LINE, companionId('stop-'), { aside: true })
  }

  /** The pupil picked an assignment himself; on any other the session ends. */
  turnTo(assignmentId: string): void {
    if (this.runningId !== assignmentId) this.stop()
  }

  /**
   * Closes the session that a crash left open in an assignment that is looked at.
   */
  settle(given: Assignment): void {
    const assignment = this.records.of(given)
    if (assignment.id === this.runningId || !isCompanionRunning(assignment.companion)) return
    this.#close(assignment, Date.now())
    this.speaker.speak(COMPANION_STOP_LINE, companionId('stop-'), { aside: true })
  }

  removeShot(given: Assignment, shot: CompanionShot): void {
    const { id, companion, companionShots = [] } = this.records.of(given)
    const others = (shots: CompanionShot[]) => shots.filter((one) => !isSameShot(one, shot))
    this.records.write(id, {
      companionShots: others(companionShots),
      ...(companion?.shots.some((one) => isSameShot(one, shot)) && {
        companion: { ...companion, shots: others(companion.shots) },
      }),
    })
  }

  /** Lets go of everything that a session opened; answers whether one ran. */
  #end(): boolean {
    const session = this.#session
    if (!session) return false
    this.#session = undefined
    session.stopClock()
    session.photos.end()
    const assignment = session.assignment()
    const now = session.clock()
    const endedAt = this.#close(assignment, now)
    if (endedAt) {
      leaveSession(assignment.companion!.startedAt, endedAt)
      if (now - endedAt > COMPANION_SHOT_INTERVAL_MS) tellSlept(assignment, endedAt)
    }
    this.talk.end()
    this.camera.close()
    this.#window.close()
    useCompanionSession.setState({ assignmentId: '', mode: 'off', stage: false })
    markParentSummaryDirty(assignment.id)
    leaveFullScreen()
    return true
  }

  /** Answers when the session ended, if it was open. */
  #close({ id, companion, companionLog }: Assignment, now: number): number | undefined {
    if (!companion || !isCompanionRunning(companion)) return undefined
    const endedAt = sessionEnd(companion, now)
    const ended = { ...companion, endedAt }
    this.records.write(id, {
      companion: ended,
      companionLog: upsertCompanionLog(companionLog, toCompanionLogEntry(ended)),
    })
    return endedAt
  }

  #tick(): void {
    if (!this.#session) return
    const now = this.#session.clock()
    this.state.setState({ now })
    const assignment = this.#session.assignment()
    const state = assignment.companion
    if (!state) return
    // Nobody works beside a closed lid.
    if (sessionEnd(state, now) < now - COMPANION_SHOT_INTERVAL_MS) return this.stop()
    seeSession(state.startedAt, now)
    // Whoever closes the computer before he ends the session keeps it, too.
    if (!this.#session.settled && starRule('time').score(assignment, [], now, false)) {
      this.#session.settled = true
      void settleStars()
    }
    if (companionElapsedMs(state, now) >= companionMaxMs()) {
      showToast(`最长陪 ${COMPANION_MAX_MINUTES} 分钟：已到时间，自动停止做作业`)
      return this.stop()
    }
    void this.#session.photos.tick(now)
  }

  #tellProgress({ at, progress }: CompanionShot): void {
    // An explanation isn't cut off for it; the photo shows it too.
    if (!this.talk.voice.call.calling || this.speaker.speakingId) return
    this.speaker.speak(`${hoursMinutes(new Date(at))}分你做到了${progress}`, companionId('prog-'), {
      aside: true,
    })
  }
}
