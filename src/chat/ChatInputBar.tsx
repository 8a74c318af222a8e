import { Camera, ImagePlus, Mic, Phone, PhoneOff, SendHorizontal, Square } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState, type ClipboardEvent, type RefObject } from 'react'
import { late } from '../ui/late'
import { MAX_MESSAGE_IMAGES } from '../images/references'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Note } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { TextArea } from '../ui/controls/TextArea'
import { useTimed } from '../ui/controls/useTimed'
import { WAKE_PHRASE } from '../voice/CallSleep'
import { AttachedPhotos } from './AttachedPhotos'
import { isPhoto } from '../images/dataUrl'
import { readPhotos } from './attachments'
import { barTexts } from './barTexts'
import styles from './ChatInputBar.module.css'

const CaptureDialog = late(async () => (await import('../camera/CaptureDialog')).CaptureDialog)

/** A text handed in from outside; it is taken once for each `seq` above 0. */
export type HandedText = {
  text: string
  seq: number
  /** Comes behind what is written already, instead of taking its place. */
  adds?: boolean
}

export interface ChatInputBarProps {
  /** Gets the trimmed text; it may be empty when photos are attached. */
  onSend: (text: string) => void
  /** Ends the host's running reply. */
  onStop: () => void

  /** The host is answering, or storing what was sent. */
  busy?: boolean
  /** The whole bar is inert. */
  disabled?: boolean
  /** Overrides the line in the empty box; an empty text shows none. */
  placeholder?: string
  /** Short labels, for narrow columns. */
  compact?: boolean
  /** The beginning of the `data-act` names of the box and its buttons. */
  actBase?: string
  /** Replaces what is in the box, or comes behind it. */
  prefill?: HandedText
  /** Comes on a new line behind what is in the box. */
  voiceAppend?: HandedText
  /** What stands in the box: its host keeps it while the pupil looks elsewhere. */
  text: string
  onText: (text: string) => void

  /** Photos that wait to be sent; the host owns the list. `attachPhotos` adds to it. */
  attachments: readonly string[]
  onAttachImages: (photos: string[]) => void
  onRemoveAttachment: (index: number) => void
  maxImages?: number
  hideImageButtons?: boolean

  /** Shows the call and microphone buttons; on unless said otherwise. */
  voiceEnabled?: boolean
  /** Another host has the voice. */
  voiceLocked?: boolean
  onMicToggle?: () => void
  /** The microphone is on its way: who presses again would only end what hasn't begun. */
  micOpening?: boolean
  recording?: boolean
  /** In seconds. */
  elapsed?: number
  /** The host reads something aloud. */
  speaking?: boolean
  /** The last recording is being turned into text. */
  micBusy?: boolean
  micIdleLabel?: string

  onCallToggle?: () => void
  calling?: boolean
  callSleeping?: boolean
  userSpeaking?: boolean
  /** Typing and sending go on during a call. */
  textInCall?: boolean
  /** Sends the photos at once during a call. */
  onSendImage?: () => void
  hideCallButton?: boolean
  /** A line in the place of the call button. */
  callHint?: string
}

/** Where every conversation is typed, spoken and shown to: it collects, its host decides what happens. */
export function ChatInputBar(props: ChatInputBarProps) {
  const { text, onText: setText, onSend, busy = false, disabled = false, compact = false, actBase } = props
  const { attachments, onAttachImages, maxImages = MAX_MESSAGE_IMAGES } = props
  const { calling = false, callSleeping = false, recording = false, speaking = false } = props
  const { voiceEnabled = true, hideCallButton = false, hideImageButtons = false, callHint } = props
  const locked = calling && !props.textInCall
  const act = (name: string) => (actBase ? `${actBase}-${name}` : undefined)
  const texts = barTexts(props)
  const size = compact ? 's' : 'l'

  const box = useRef<HTMLTextAreaElement>(null)
  const files = useRef<HTMLInputElement>(null)
  const [camera, setCamera] = useState(false)
  const [note, setNote] = useTimed<string>(4000)
  /** How many photos are still being read, and whether the question was sent meanwhile. */
  const [reading, setReading] = useState(0)
  const [asked, setAsked] = useState(false)
  const waits = asked && reading > 0
  // Photos take a while to be made smaller; by then the host's list may be another one.
  const attach = useRef(onAttachImages)
  useEffect(() => void (attach.current = onAttachImages), [onAttachImages])

  useHandedTexts(box, props.prefill, props.voiceAppend, text, setText)
  useBoxFocus(box, !busy && !locked, attachments.length)

  const written = text.trim() !== '' || attachments.length + reading > 0
  const ready = written && !disabled && !busy && !recording && !locked
  const sendNow = () => {
    onSend(text.trim())
    setText('')
  }
  const send = () => {
    if (!ready) return
    if (reading) setAsked(true)
    else sendNow()
    box.current?.focus()
  }
  const take = async (picked: readonly File[]) => {
    if (!reading) setAsked(false)
    setReading((others) => others + picked.length)
    const { photos, note } = await readPhotos(picked)
    if (note) setNote(note)
    if (photos.length) attach.current(photos)
    // The question would be about photos that nobody sees.
    else setAsked(false)
    setReading((all) => all - picked.length)
  }
  const sendAsked = useEffectEvent(() => {
    if (asked && ready) sendNow()
  })
  // By now the photos are in the host's list.
  useEffect(() => {
    if (!reading) sendAsked()
  }, [reading])
  const paste = (event: ClipboardEvent) => {
    const picture = [...event.clipboardData.files].find(isPhoto)
    if (!picture || disabled || hideImageButtons) return
    event.preventDefault()
    void take([picture])
  }

  const full = attachments.length >= maxImages
  const fullTitle = `一次最多 ${maxImages} 张，先发出去再拍`
  // With nothing written yet a call is the next thing to do; from the first letter on it is sending.
  const callFirst = !compact && !written && !busy && !recording

  return (
    <div className={cx(styles.bar, compact && styles.compact)}>
      {calling && callSleeping && (
        <div role="status" title={`说"${WAKE_PHRASE}"即可继续对话`} className={styles.asleep}>
          <span aria-hidden>😴</span>
          <span>
            休眠中 · 说「<strong>{WAKE_PHRASE}</strong>」唤醒我
          </span>
          <small>（此时说话不会被识别）</small>
        </div>
      )}
      {attachments.length + reading > 0 && (
        <AttachedPhotos
          photos={attachments}
          reading={reading}
          waits={waits}
          calling={calling}
          onRemove={props.onRemoveAttachment}
          onSend={props.onSendImage}
        />
      )}
      {note && <Note data-act="input-note">{note}</Note>}
      <TextArea
        ref={box}
        aria-label="想说的话"
        data-act={act('input')}
        rows={1}
        value={text}
        placeholder={texts.placeholder}
        readOnly={busy || locked || waits}
        disabled={disabled}
        className={styles.box}
        onValue={setText}
        onEnter={send}
        onPaste={paste}
      />
      <div className={styles.row}>
        {callHint ? (
          <span data-act={act('call-hint') ?? 'call-hint'} className={styles.hint}>
            <span className={styles.dot} aria-hidden />
            {callHint}
          </span>
        ) : (
          voiceEnabled &&
          !hideCallButton && (
            <Button
              size={size}
              look={calling ? 'danger' : callFirst ? 'main' : 'quiet'}
              icon={calling ? <PhoneOff /> : <Phone />}
              data-act={act('call')}
              title={texts.call.title}
              disabled={disabled}
              className={cx(calling && styles.calling)}
              onClick={single(props.onCallToggle)}
            >
              {texts.call.label}
            </Button>
          )
        )}
        {voiceEnabled && (
          <Button
            size={size}
            look={recording ? 'danger' : 'quiet'}
            icon={recording || speaking ? <Square fill="currentColor" /> : <Mic />}
            busy={props.micOpening || (props.micBusy && !recording)}
            data-act={act('mic')}
            title={texts.mic.title}
            disabled={disabled || (calling && !speaking)}
            className={styles.mic}
            onClick={single(props.onMicToggle)}
          >
            {texts.mic.label}
          </Button>
        )}
        {!hideImageButtons && (
          <>
            <Button
              size={size}
              look="plain"
              icon={<Camera />}
              data-act="attach-photo"
              title={full ? fullTitle : '打开摄像头拍照，可连拍多张'}
              disabled={disabled || full}
              aria-label="拍照上传"
              className={styles.picture}
              onClick={() => setCamera(true)}
            >
              <span>{compact ? '拍照' : '拍照上传'}</span>
            </Button>
            <Button
              size={size}
              look="plain"
              icon={<ImagePlus />}
              data-act="attach-files"
              title={full ? fullTitle : '从电脑里选照片，可以一次选多张'}
              disabled={disabled || full}
              aria-label="图片上传"
              className={styles.picture}
              onClick={() => files.current?.click()}
            >
              <span>{compact ? '图片' : '图片上传'}</span>
            </Button>
          </>
        )}
        <input
          ref={files}
          type="file"
          accept="image/*"
          multiple
          hidden
          onChange={({ currentTarget: input }) => {
            const picked = [...(input.files ?? [])]
            input.value = ''
            void take(picked)
          }}
        />
        {locked ? null : busy ? (
          <Button
            size={size}
            icon={<Square fill="currentColor" />}
            data-act={act('stop')}
            title="终止当前回复"
            className={styles.send}
            onClick={props.onStop}
          >
            终止
          </Button>
        ) : (
          <Button
            size={size}
            look={callFirst ? 'quiet' : 'main'}
            icon={<SendHorizontal />}
            busy={waits}
            data-act={act('send')}
            title="发送"
            disabled={disabled || recording || !written}
            className={styles.send}
            onClick={send}
          >
            发送
          </Button>
        )}
      </div>
      {camera && (
        <CaptureDialog
          mode="data"
          ratio="free"
          startFull
          max={maxImages - attachments.length}
          actPrefix="photo"
          title="拍照上传"
          onCancel={() => setCamera(false)}
          onDone={(photos) => {
            setCamera(false)
            onAttachImages(photos)
            box.current?.focus()
          }}
        />
      )}
    </div>
  )
}

/** Puts texts from outside into the box, each once, and the caret behind them. */
function useHandedTexts(
  box: RefObject<HTMLTextAreaElement | null>,
  prefill: HandedText | undefined,
  append: HandedText | undefined,
  text: string,
  setText: (text: string) => void,
): void {
  const taken = useRef({ prefill: 0, append: 0 })
  useEffect(() => {
    let next: string | undefined
    const add = (more: string) => {
      const before = (next ?? text).trim()
      next = before ? `${before}\n${more}` : more
    }
    if (prefill?.seq && prefill.seq !== taken.current.prefill) {
      taken.current.prefill = prefill.seq
      if (!prefill.adds) next = prefill.text
      // Pressed twice, it is asked about once. What is typed about it stands on a line of its own.
      else if (!text.trimEnd().endsWith(prefill.text)) add(`${prefill.text}\n`)
    }
    if (append?.seq && append.seq !== taken.current.append) {
      taken.current.append = append.seq
      add(append.text)
    }
    if (next === undefined) return
    setText(next)
    const end = next.length
    box.current?.focus()
    // The box holds the text only after it was drawn.
    requestAnimationFrame(() => box.current?.setSelectionRange(end, end))
  })
}

/** In another box or page, with text that is selected, or in a dialog that was opened above this one. */
const isBusyElsewhere = (box: Element | null) => {
  const active = document.activeElement
  if (active === box) return false
  if (getSelection()?.isCollapsed === false) return true
  const dialog = active?.closest('[role=dialog]')
  return (
    !!active?.matches('input, textarea, select, iframe, [contenteditable]') ||
    (!!dialog && !dialog.contains(box))
  )
}

/** The pupil can write as soon as writing is possible or a photo has come, unless he is busy somewhere else. */
function useBoxFocus(box: RefObject<HTMLTextAreaElement | null>, open: boolean, photos: number): void {
  useEffect(() => {
    if (open && !isBusyElsewhere(box.current)) box.current?.focus()
  }, [box, open, photos])
  useEffect(() => {
    const back = () => {
      const idle = document.activeElement === document.body || !document.activeElement
      if (idle && !isBusyElsewhere(box.current)) box.current?.focus()
    }
    window.addEventListener('focus', back)
    return () => window.removeEventListener('focus', back)
  }, [box])
}
