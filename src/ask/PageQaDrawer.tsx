/*
 * Shows a conversation about one page above an input bar and passes questions, stops and retries
 * to its host; the messages and the running state come in as props and are not kept here. What is
 * not sent yet (text, focus, pictures) lives in the draft store under `voiceKey`, so it outlasts
 * the component and is shared by drawers with the same key. Typed questions go through `send` and
 * spoken ones through `onUtterance`, and both end in `onAsk`. If `companionCall` is given, its
 * state and handlers come before those of `useVoiceSurface`.
 */
import { ChevronDown, Sprout, X } from 'lucide-react'
import { useEffect, useMemo, useState, type ComponentProps } from 'react'
import { ASSIGNMENT_TABS } from '../assignment/features'
import { attachPhotos } from '../chat/attachments'
import { ChatInputBar } from '../chat/ChatInputBar'
import { LiveCaption } from '../voice/LiveCaption'
import type { ChatMessage } from '../conversation/messages'
import { inWords } from '../rich/inWords'
import { Button, IconButton } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Note, Problem } from '../ui/controls/Note'
import { useTimed } from '../ui/controls/useTimed'
import { askTakeover } from '../voice/hold'
import { useVoiceSurface } from '../voice/hooks'
import { changeDraft, draftOf, showDraft, takeWithSaid, useDraft } from './drafts'
import { ReplyReader } from './ReplyReader'
import type { PageMaterial } from './material'
import type { AskOptions } from './PageSession'
import { QaMessages } from './QaMessages'
import { useNews } from './useNews'
import styles from './PageQaDrawer.module.css'

export type PageQaDrawerProps = {
  block: string
  material: PageMaterial | undefined
  messages: readonly ChatMessage[]
  /** Comes after the running answer. */
  waiting?: readonly ChatMessage[]
  running: boolean
  /** Why what was said earlier isn't there yet. */
  unread?: string
  error: string | undefined
  /**
   * Decides on the retry button, and also on whether the message list is told of the failure.
   */
  canRetry: boolean
  continuingId: string | undefined
  /** Put into the box, behind what is written there and still to be sent; each object is taken once. */
  prefill?: { text: string; focus?: string; nonce: number }
  /** A picture as data URL for the next question; each object is taken once. */
  injectedImage?: { dataUrl: string; nonce: number }
  /**
   * `text` is empty when pictures are sent on their own, and `images` is undefined when there are
   * none.
   */
  onAsk: (text: string, focus?: string, images?: readonly string[], options?: AskOptions) => void
  onStop: () => void
  onRetry?: () => void
  onContinue?: (message: ChatMessage) => void
  onClose?: () => void
  /** What to do while there is no material. */
  emptyHint?: string
  headingTitle?: string
  hideHeader?: boolean
  /** Names the conversation: whose voice it has, and what is written in it but not sent. */
  voiceKey?: string
  callPhase?: { key: string; label: string }
  /** A call that the host runs in place of the drawer's own. */
  companionCall?: {
    active: boolean
    onToggle: () => void
    userSpeaking: boolean
    recognizing: boolean
    sleeping: boolean
    /** The host reads the replies aloud too, since the voice is its own. */
    speakingId: string | null
    onSpeak: (message: ChatMessage) => void
    onSilence: () => void
  }
}

const PAGE_QA_TITLE = '本页答疑'
const NO_CONTENT = '这一页还没有内容，先让它生成出来'

/** A helper beside a page who answers about this very page; each block has a helper of its own. */
export const PageQaDrawer = (props: PageQaDrawerProps) => (
  <Drawer key={`${props.voiceKey} ${props.block}`} {...props} />
)

/**
 * Mounted anew whenever the voice key or the block changes, through the `key` given above. So the
 * note, the handed text and the reader don't carry over to another conversation, and `voiceKey`
 * stays the same for as long as one mount lives.
 */
function Drawer(props: PageQaDrawerProps) {
  const { block, material, messages, running, error, canRetry, companionCall, callPhase } = props
  const {
    onAsk,
    onStop,
    onClose,
    voiceKey = `kb:${block}`,
    headingTitle = PAGE_QA_TITLE,
    emptyHint = NO_CONTENT,
  } = props
  // A block that is not among the assignment tabs is called by its own key.
  const label = ASSIGNMENT_TABS.find(({ key }) => key === block)?.label ?? block
  const focus = useDraft(voiceKey, 'focus')
  const pictures = useDraft(voiceKey, 'pictures')
  // `seq` grows with each handed text, so that the same text handed in twice still makes two
  // different values.
  const [handed, setHanded] = useState({ text: '', seq: 0 })
  const [note, setNote] = useTimed<string>(4000)

  // Adds to the draft as it stands now, not to the `pictures` of this render. Photos are made
  // smaller at different speeds, and of two that end one after the other the second would
  // otherwise overwrite the first.
  const attach = (added: readonly string[]) => {
    const { list, note } = attachPhotos(draftOf(voiceKey).pictures, added)
    changeDraft(voiceKey, { pictures: list })
    if (note) setNote(note)
  }
  // Asks with the draft's focus and pictures and then clears those two, so they go with one
  // question only. The text in the draft is not touched here, which lets `sendPictures` send an
  // empty text without losing a half-written question.
  const send = (text: string) => {
    onAsk(text.trim(), focus, pictures.length ? pictures : undefined, { interrupt: false })
    changeDraft(voiceKey, { focus: undefined, pictures: [] })
  }

  // The drawer's own microphone, call and reading aloud, all under `voiceKey`. It is set up even
  // when the host runs the call, because a hook can't be called conditionally.
  const voice = useVoiceSurface(voiceKey, {
    busy: running,
    sleep: true,
    confirmTakeover: askTakeover,
    // Without material the words are dropped before anything is taken from the draft, so what
    // waits there stays. The speaker is stopped first, or the old reply would talk on over the new
    // question. Unlike a typed question, this one interrupts a running answer. `voice` is the
    // result of this very hook call, so the callback must not run before the hook has returned.
    onUtterance: (said) => {
      if (!material) return
      voice.surface.speaker.stop()
      const { text, focus, pictures } = takeWithSaid(voiceKey, said)
      onAsk(text, focus, pictures.length ? pictures : undefined, { interrupt: true, spoken: voice.calling })
    },
    onStopOutput: onStop,
    onNotice: setNote,
  })
  const { surface, calling } = voice
  // `??` falls back only on null or undefined, so a host that reports `active: false` still
  // overrides the drawer's own call.
  const inCall = companionCall?.active ?? calling
  // A host that reads nothing aloud reports null, and then the drawer's own `speakingId` counts.
  const speakingId = companionCall?.speakingId ?? voice.speakingId
  // The drawer's own pending recognition shows among the messages during a call, and through
  // `micBusy` at the microphone outside of one, never at both.
  const recognizing = companionCall?.recognizing ?? (calling && voice.asrPending)

  // The reader works on one surface's speaker, so a new surface needs a new reader. The effect
  // below tells it of each change in the call, the answer or the messages.
  const reader = useMemo(() => new ReplyReader(surface.speaker), [surface])
  useEffect(() => reader.update({ calling, running, messages }), [reader, calling, running, messages])

  useEffect(() => showDraft(voiceKey), [voiceKey])
  // The text goes both to the input bar, through `setHanded`, and onto the draft's `handed` list,
  // which is read fresh from the store so that several texts add up. The focus is replaced even by
  // undefined: a text without one must not go out with the focus of the text before it.
  useNews(props.prefill, ({ text, focus }) => {
    setHanded(({ seq }) => ({ text, seq: seq + 1, adds: true }))
    changeDraft(voiceKey, { focus, handed: [...draftOf(voiceKey).handed, text] })
  })
  useNews(props.injectedImage, ({ dataUrl }) => attach([dataUrl]))

  // Sends the pictures without words. The press wakes a sleeping call even if there is nothing to
  // send. With no material or with an answer still running, the pictures stay in the draft and a
  // note says why, so they can be sent later.
  const sendPictures = () => {
    surface.call.sleep.wake('界面发图')
    if (!pictures.length) return
    if (!material) setNote(`现在还不能问。${emptyHint}`)
    else if (running) setNote('AI 还在回答这一轮，等它说完再发图')
    else send('')
  }

  // `failed` is set only when a retry is possible: the failed reply then has the same text as
  // `error`, which the footer shows beside its button. While the host reads a reply aloud, the
  // microphone button silences it and doesn't open the drawer's own microphone.
  return (
    <section aria-label={`与${label}的追问`} className={styles.drawer}>
      {!props.hideHeader && (
        <header className={styles.head}>
          <h3 data-act="kb-head-title" title={headingTitle} className={styles.title}>
            {headingTitle}
          </h3>
          {onClose && (
            <IconButton size="s" label="收起追问（看板内容会变宽）" data-act="kb-close" onClick={onClose}>
              <X />
            </IconButton>
          )}
        </header>
      )}
      <MaterialStrip material={material} emptyHint={emptyHint} />
      {callPhase && (
        <div role="status" data-act="kb-call-phase" data-phase={callPhase.key} className={styles.phase}>
          {callPhase.label}
        </div>
      )}
      <QaMessages
        messages={messages}
        waiting={props.waiting}
        failed={canRetry ? error : undefined}
        askable={!!material && !props.unread}
        recognizing={recognizing}
        speakingId={speakingId}
        continuingId={props.continuingId}
        onSpeak={companionCall?.onSpeak ?? ((message) => void surface.toggleSpeak(message.text, message.id))}
        onContinue={props.onContinue}
      />
      <footer className={styles.foot}>
        {props.unread && <Note data-act="kb-unread">{props.unread}</Note>}
        {error && (
          <div data-act="kb-error" className={styles.error}>
            <Problem className={styles.problem}>{error}</Problem>
            {canRetry && (
              <Button size="s" data-act="kb-retry" disabled={running} onClick={props.onRetry}>
                重试
              </Button>
            )}
          </div>
        )}
        <LiveCaption call={surface.call} act="kb-stream-caption" />
        {note && <Note data-act="kb-input-note">{note}</Note>}
        {focus && (
          <div title="本次提问会告诉模型你是点着这一条问的" className={styles.focus}>
            <span>📍 {inWords(focus)}</span>
            <IconButton
              size="s"
              label="去掉聚焦"
              data-act="kb-focus-clear"
              onClick={() => changeDraft(voiceKey, { focus: undefined })}
            >
              <X />
            </IconButton>
          </div>
        )}
        <DraftBar
          draft={voiceKey}
          compact
          actBase="kb"
          textInCall
          disabled={!material}
          busy={running}
          placeholder={running || inCall ? undefined : ''}
          prefill={handed}
          onSend={(text) => {
            // Wakes a sleeping call before the question goes out, as `sendPictures` does.
            surface.call.sleep.wake('界面发送')
            send(text)
          }}
          onStop={onStop}
          attachments={pictures}
          onAttachImages={attach}
          onRemoveAttachment={(index) => changeDraft(voiceKey, { pictures: pictures.toSpliced(index, 1) })}
          onSendImage={sendPictures}
          voiceLocked={!companionCall && voice.voiceLocked}
          onMicToggle={() =>
            companionCall?.speakingId ? companionCall.onSilence() : void surface.toggleMic()
          }
          micOpening={voice.micOpening}
          recording={voice.recording}
          elapsed={voice.elapsed}
          speaking={speakingId !== null}
          micBusy={voice.asrPending && !calling}
          onCallToggle={companionCall?.onToggle ?? (() => void surface.toggleCall())}
          calling={inCall}
          callSleeping={companionCall?.sleeping ?? voice.callSleeping}
          userSpeaking={companionCall?.userSpeaking ?? voice.userSpeaking}
        />
      </footer>
    </section>
  )
}

/**
 * `text` and `onText` can't be passed in, since `DraftBar` fills them from the draft named by
 * `draft`. When the box is emptied it clears the `handed` list too, so that a sentence the pupil
 * has deleted doesn't go along with his next spoken question.
 */
type DraftBarProps = Omit<ComponentProps<typeof ChatInputBar>, 'text' | 'onText'> & { draft: string }

/** Apart from the drawer, which would otherwise be drawn anew with each letter. */
const DraftBar = ({ draft, ...bar }: DraftBarProps) => (
  <ChatInputBar
    {...bar}
    text={useDraft(draft, 'text')}
    onText={(text) => changeDraft(draft, text ? { text } : { text, handed: [] })}
  />
)

type StripProps = { material: PageMaterial | undefined; emptyHint: string }

/** How much of the page the tutor sees; a press shows the whole sentence. */
function MaterialStrip({ material, emptyHint }: StripProps) {
  const [open, setOpen] = useState(false)
  // Without material the strip says what to do in place of what the tutor sees.
  const text = material?.notice ?? emptyHint
  // Holds the sentence only for shortened material and is otherwise false or undefined, which
  // React draws as nothing. While the strip is closed, the button's title carries the text
  // together with this sentence.
  const cut = material?.truncated && '资料过长，已截断——问被省略的部分时，模型会直说"资料里没有"'
  return (
    <button
      type="button"
      data-act="kb-material"
      aria-expanded={open}
      title={open ? '点一下收起' : `${text}${cut ? `\u3000${cut}` : ''}\n（点一下展开全文）`}
      className={cx(styles.material, open && styles.open)}
      onClick={() => setOpen(!open)}
    >
      <span className={styles.helper} aria-hidden>
        <Sprout />
        {material && <span className={styles.dot} />}
      </span>
      <span className={styles.notice}>
        {text}
        {cut && <small>{cut}</small>}
      </span>
      <ChevronDown aria-hidden />
    </button>
  )
}
