/*
 * Shows the window in which a clip is recorded or picked from disk and then handed in. One
 * ClipRecorder holds the devices, the clip and the status; the parts subscribe to its state and
 * call its methods, keeping almost no state of their own. The status decides which buttons appear,
 * and the stage shows a preview if there is one, otherwise the camera or a microphone. The window
 * closes after a successful hand-in, while a failure leaves it open with the error below the
 * stage.
 */
import { Circle, FileUp, Mic, Pause, Play, Square } from 'lucide-react'
import { useEffect, useRef, useState, type SyntheticEvent } from 'react'
import { useStore } from 'zustand'
import { onAway } from '../window/away'
import { askConfirm } from '../window/overlays'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Problem } from '../ui/controls/Note'
import { ClipRecorder, clipClock, type ClipKind, type ClipState, type KeepClip } from './ClipRecorder'
import { findLength } from './findLength'
import styles from './RecordDialog.module.css'

/**
 * Shared by the button and the camera's hint, which quotes the button's label.
 */
const RETRY = '重试'

type RecordDialogProps = {
  kind: ClipKind
  /** Hands the clip in; the dialog closes when that succeeded. */
  onKeep: KeepClip
  onClose: () => void
}

/**
 * The lookup has an entry for each status, so a new status without a text fails to compile.
 */
const stateText = ({ status, seconds }: ClipState): string =>
  ({
    idle: '还没开始',
    recording: `录制中 ${clipClock(seconds)}`,
    paused: `已暂停 ${clipClock(seconds)}`,
    done: '录制完成',
    saving: '提交中…',
    error: '出错了',
  })[status]

/** Records what the pupil reads, recites or shows, or takes a clip that he has. */
export function RecordDialog({ kind, onKeep, onClose }: RecordDialogProps) {
  // The initializer runs for the first render only, so the recorder survives later ones. It also
  // keeps the kind and onKeep of that render; changed props don't reach it.
  const [clip] = useState(() => new ClipRecorder(kind, onKeep))
  // Unmounting releases the devices and revokes the preview, whichever way the dialog was closed.
  useEffect(() => () => clip.close(), [clip])
  // Going away stops the recording but keeps the clip, unlike close.
  useEffect(() => onAway(() => clip.leave()), [clip])
  const state = useStore(clip.state)
  const { status, error } = state
  // Hides the global window inside this component; Camera, further down, uses the global one for
  // its focus listener.
  const window = useModalWindowMode('full')
  const picker = useRef<HTMLInputElement>(null)

  // Asks only when the recorder holds something; otherwise the first operand is true and the
  // dialog closes at once.
  const leave = async () => {
    const sure =
      !clip.holdsClip ||
      (await askConfirm({
        title: '这段录制还没有提交',
        text: '现在关掉，录好的内容就没有了。',
        okText: '不要了，关掉',
        cancelText: '接着录',
        danger: true,
      }))
    if (sure) onClose()
  }
  const closeAfter = async (saved: Promise<boolean>) => {
    // False means that the recorder has put a reason into its state, so the dialog stays to show
    // it.
    if (await saved) onClose()
  }
  // Locks the local file button. A finished clip doesn't count as busy, so a file can be handed in
  // in its place.
  const busy = status === 'recording' || status === 'paused' || status === 'saving'
  return (
    <ModalDialog
      title={kind === 'video' ? '录像上传' : '录音上传'}
      window={window}
      width="l"
      data-act="rec-dialog"
      data-kind={kind}
      more={<span data-act="rec-state">{stateText(state)}</span>}
      onClose={() => void leave()}
      bodyClass={styles.body}
      aside={
        <Button look="plain" data-act="rec-cancel" onClick={onClose}>
          取消录制
        </Button>
      }
      foot={
        <>
          <Button
            look="plain"
            icon={<FileUp aria-hidden />}
            data-act="rec-local"
            title="选择一段已经录好的本地文件提交"
            disabled={busy}
            onClick={() => picker.current?.click()}
          >
            选择本地文件
          </Button>
          <input
            ref={picker}
            type="file"
            hidden
            accept={`${kind}/*`}
            data-act="rec-local-input"
            onChange={({ target }) => {
              // There is no file when the pupil cancelled the choice.
              const file = target.files?.[0]
              if (file) void closeAfter(clip.submitFile(file))
              // The same file can be chosen again.
              target.value = ''
            }}
          />
          <Steps clip={clip} state={state} onSubmit={() => void closeAfter(clip.submit())} />
        </>
      }
    >
      <div
        data-act="rec-stage"
        data-live={kind === 'video' ? (state.stream ? '1' : '0') : undefined}
        className={styles.stage}
      >
        {state.preview ? (
          <Preview kind={kind} src={state.preview} />
        ) : kind === 'video' ? (
          <Camera clip={clip} state={state} seen={!window.isMin} />
        ) : (
          <Voice state={state} />
        )}
      </div>
      {error && <Problem data-act="rec-err">{error}</Problem>}
    </ModalDialog>
  )
}

/**
 * Maps each status to the buttons that make sense in it, so that pause is offered only while
 * recording and submit only once a clip exists.
 */
function Steps({ clip, state, onSubmit }: { clip: ClipRecorder; state: ClipState; onSubmit: () => void }) {
  const stop = (
    <Button
      look="main"
      size="l"
      icon={<Square aria-hidden />}
      data-act="rec-stop"
      onClick={() => clip.stop()}
    >
      结束录制
    </Button>
  )
  switch (state.status) {
    case 'recording':
      return (
        <>
          <Button size="l" icon={<Pause aria-hidden />} data-act="rec-pause" onClick={() => clip.pause()}>
            暂停录制
          </Button>
          {stop}
        </>
      )
    case 'paused':
      return (
        <>
          <Button size="l" icon={<Play aria-hidden />} data-act="rec-resume" onClick={() => clip.resume()}>
            继续录制
          </Button>
          {stop}
        </>
      )
    // Recording again returns the status to idle and drops the preview. For a video this mounts
    // Camera anew, which opens the camera before the pupil presses start.
    case 'done':
      return (
        <>
          <Button size="l" data-act="rec-rerecord" onClick={() => clip.again()}>
            重新录制
          </Button>
          <Button look="main" size="l" data-act="rec-confirm" onClick={onSubmit}>
            确定提交
          </Button>
        </>
      )
    case 'saving':
      return (
        <Button look="main" size="l" busy>
          提交中…
        </Button>
      )
    // Both offer the same start, which clears the error and asks for the devices again if they
    // aren't open. Where recording isn't supported the button stays disabled, while a local file
    // can still be chosen.
    case 'idle':
    case 'error':
      return (
        <Button
          look="main"
          size="l"
          icon={<Circle aria-hidden />}
          data-act="rec-start"
          disabled={!state.supported}
          onClick={() => void clip.start()}
        >
          {state.status === 'error' ? RETRY : '开始录制'}
        </Button>
      )
  }
}

function Preview({ kind, src }: { kind: ClipKind; src: string }) {
  const shared = {
    controls: true,
    src,
    'data-act': 'rec-preview',
    // Recorded clips may report no usable duration at first, so the element is passed on once its
    // metadata is there.
    onLoadedMetadata: ({ currentTarget }: SyntheticEvent<HTMLMediaElement>) => findLength(currentTarget),
  }
  return kind === 'video' ? (
    <video {...shared} playsInline className={styles.video} />
  ) : (
    <audio {...shared} className={styles.audio} />
  )
}

type CameraProps = { clip: ClipRecorder; state: ClipState; seen: boolean }

/**
 * Shows the live picture and opens the camera ahead of the recording, so the pupil can see himself
 * first. The audio kind has no such step; its microphone opens on start.
 */
function Camera({ clip, state: { status, stream }, seen }: CameraProps) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    // Once recording, the stream belongs to the recorder and minimizing must not stop it. After an
    // error nothing is retried on focus either; that is left to the button.
    if (status !== 'idle') return
    // Put aside before anything is recorded, it films nobody.
    if (!seen) return clip.leave()
    const open = () => void clip.open()
    // Repeating this on each focus is cheap, because open answers a live stream or joins a request
    // under way.
    open()
    // The pupil has come back to a window that was closed.
    window.addEventListener('focus', open)
    return () => window.removeEventListener('focus', open)
  }, [clip, status, seen])
  useEffect(() => {
    // A stream can't be given as a src attribute, so it is set on the element; null detaches the
    // stopped one.
    if (video.current) video.current.srcObject = stream ?? null
  }, [stream])
  return (
    <>
      <video
        ref={video}
        muted
        autoPlay
        playsInline
        data-act="rec-live"
        className={styles.video}
        hidden={!stream}
      />
      {!stream && (
        <p data-act="rec-wait" className={styles.hint}>
          {status === 'error' ? `摄像头没打开（原因见下面那行），点「${RETRY}」再来一次` : '正在打开摄像头…'}
        </p>
      )}
      {(status === 'recording' || status === 'paused') && (
        <span data-on={status === 'recording'} className={styles.badge}>
          {status === 'recording' ? '● 录制中' : '已暂停'}
        </span>
      )}
    </>
  )
}

/**
 * Sound has no picture to show, so the running clock tells the pupil that he is being recorded.
 */
function Voice({ state: { status, seconds } }: { state: ClipState }) {
  const text =
    status === 'recording'
      ? `正在录音 ${clipClock(seconds)}`
      : status === 'paused'
        ? `已暂停 ${clipClock(seconds)}`
        : '准备录音'
  return (
    <div data-act="rec-mic" className={styles.voice}>
      <span className={cx(styles.mic, status === 'recording' && styles.on)}>
        <Mic aria-hidden size={56} />
      </span>
      <p>{text}</p>
    </div>
  )
}
