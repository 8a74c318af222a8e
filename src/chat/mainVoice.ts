/** Talking with the tutor: one sentence by the microphone button, or a live call. */
import { useNavigation } from '../window/navigation'
import { messageImages, storeDataUrls } from '../images/references'
import { DOZE_SECONDS, WAKE_PHRASE } from '../voice/CallSleep'
import { askTakeover } from '../voice/hold'
import { VoiceSurface, type Heard } from '../voice/VoiceSurface'
import { END_CALL } from './barTexts'
import { stopRequests, stopTurn } from './chatRequests'
import {
  arePhotosWanted,
  JUST_SENT_MS,
  lastPhotos,
  mainSpeaker,
  READING_HINT,
  runTurn,
  saidWith,
  takeWithSaid,
  useMainChat,
} from './mainChat'
import {
  addNotice,
  addPendingReply,
  addPupilMessage,
  addReply,
  failMessage,
  mainMessages,
  markInterrupted,
  patchMessage,
  removeMessage,
  settleMessage,
} from './mainMessages'
import {
  CALL_NOTICE_PREFIX,
  displayedText,
  MIC_NOTICE_PREFIX,
  NOT_HEARD_REPLY,
  NOT_HEARD_TEXT,
  RECEIPT_REPLY,
  VOICE_EMPTY_TEXT,
  VOICE_IGNORED_TEXT,
  VOICE_PENDING_SLOW_TEXT,
  VOICE_PENDING_TEXT,
  voiceHistory,
  type ChatMessage,
} from '../conversation/messages'
import { MAIN_CHAT_KEY, useChatSessions } from '../conversation/sessions'

/** Raised by whatever makes the running turn of a call worthless. */
let turns = 0
/** Shown in this call, and looked at with all its questions. */
let callPhotos: string[] = []

const setBusy = (busy: boolean) => useMainChat.setState({ busy })

export const mainVoice = new VoiceSurface(MAIN_CHAT_KEY, { speaker: mainSpeaker })
mainVoice.update({
  get busy() {
    if (mainVoice.call.off) return useMainChat.getState().busy
    return mainMessages().some(({ pending, writing }) => pending ?? writing)
  },
  get activity() {
    return mainMessages()
  },
  sleep: true,
  words: {
    connected: (dozes) =>
      [
        `${CALL_NOTICE_PREFIX}已接通。直接开口说就行；我在说话时你也可以随时插话。对我说"停"立即终止回答，说"别读了"只关声音。`,
        dozes &&
          `我回答结束满 ${DOZE_SECONDS} 秒没听到你说话就会打盹，届时说一声"${WAKE_PHRASE}"就能叫我起来。`,
        `点"${END_CALL}"结束。`,
      ]
        .filter(Boolean)
        .join(''),
    ended: `${CALL_NOTICE_PREFIX}已结束。需要继续可以随时再接通。`,
  },
  confirmTakeover: askTakeover,
  onHearing: (way) => (way === 'button' ? hearSentence() : hearInCall()),
  onStopOutput() {
    turns++
    if (mainVoice.call.off && useMainChat.getState().busy) stopTurn()
    else stopRequests()
  },
  onNotice(text) {
    const spoken = text.startsWith(MIC_NOTICE_PREFIX) || text.startsWith(CALL_NOTICE_PREFIX)
    return (spoken ? addReply(text) : addNotice('wake', text)).id
  },
})

/** Who calls right after sending a photo speaks about it; older ones would only slow the call down. */
function photosJustSent(): string[] {
  const latest = mainMessages().findLast((message) => messageImages(message).length)
  return latest?.at && Math.abs(Date.now() - latest.at) < JUST_SENT_MS ? lastPhotos() : []
}

let unwatch = () => {}
mainVoice.call.state.subscribe(({ phase }, before) => {
  if (phase === before.phase) return
  unwatch()
  callPhotos = phase === 'on' ? photosJustSent() : []
  if (phase !== 'on') return
  stopRequests()
  unwatch = useChatSessions.subscribe(() => mainVoice.refresh())
})

/** The running turn ends soon after it was stopped; nobody waits for it longer than this. */
const IDLE_WAIT_MS = 5000

function chatIdle(): Promise<void> {
  if (!useMainChat.getState().busy) return Promise.resolve()
  return new Promise((resolve) => {
    const done = () => {
      end()
      clearTimeout(timer)
      resolve()
    }
    const end = useMainChat.subscribe(({ busy }) => {
      if (!busy) done()
    })
    const timer = setTimeout(done, IDLE_WAIT_MS)
  })
}

/** Whatever waits in the bar belongs to what he says: his question then shows it. Answers its words and new photos. */
async function completed(question: ChatMessage, said: string): Promise<{ text: string; images: string[] }> {
  const { text, photos } = takeWithSaid(said)
  const images = await storeDataUrls(photos)
  patchMessage(question.id, { text, ...(images.length && { images }) })
  return { text, images }
}

const historyOf = (question: ChatMessage) => (photos: readonly string[]) =>
  voiceHistory(saidWith(photos, question), question)

function notHeard(question: ChatMessage, reply: ChatMessage, error: unknown): void {
  patchMessage(question.id, { text: NOT_HEARD_TEXT, interrupted: true })
  failMessage(reply.id, error)
}

/** One sentence by the button. It counts in any case: the pupil who has left reads the answer when he comes back. */
async function hearSentence() {
  await chatIdle()
  mainSpeaker.stop()
  setBusy(true)
  const question = addPupilMessage(VOICE_PENDING_SLOW_TEXT, { source: 'voice' })
  const reply = addPendingReply()

  async function answer({ text: said, meaning, error }: Heard): Promise<void> {
    if (error) return notHeard(question, reply, error)
    patchMessage(question.id, { text: said || VOICE_EMPTY_TEXT })
    if (meaning === 'nothing') return settleMessage(reply.id, { text: NOT_HEARD_REPLY })
    if (meaning === 'noise') {
      patchMessage(question.id, { interrupted: true })
      return settleMessage(reply.id, { text: VOICE_IGNORED_TEXT, interrupted: true })
    }
    if (meaning !== 'question') {
      removeMessage(reply.id)
      setBusy(false)
      return mainVoice.obey(meaning)
    }
    const { text, images } = await completed(question, said)
    const photos = lastPhotos(question)
    if (photos.length) patchMessage(reply.id, { hint: READING_HINT })
    const history = historyOf(question)
    const spoken = useNavigation.getState().module === 'chat'
    await runTurn({ replyId: reply.id, text, history, photos, own: images.length, spoken })
  }
  return (heard: Heard) =>
    void answer(heard)
      .catch((error: unknown) => failMessage(reply.id, error))
      .finally(() => setBusy(false))
}

/** One utterance of the live call. */
function hearInCall() {
  const question = addPupilMessage(VOICE_PENDING_TEXT, { source: 'voice' })
  const reply = addPendingReply()

  async function answer({ text: said, meaning, error, late }: Heard): Promise<void> {
    const shown: Partial<ChatMessage> = said ? { text: said } : { text: VOICE_EMPTY_TEXT, interrupted: true }
    if (late) {
      patchMessage(question.id, shown)
      return markInterrupted(reply.id)
    }
    if (error) return notHeard(question, reply, error)
    if (meaning !== 'question') {
      patchMessage(question.id, meaning === 'noise' ? { ...shown, interrupted: true } : shown)
      removeMessage(reply.id)
      if (meaning === 'nothing')
        return void (mainSpeaker.speakingId || addNotice('asr-empty', NOT_HEARD_TEXT))
      return meaning === 'noise' ? undefined : mainVoice.obey(meaning)
    }

    const turn = ++turns
    mainSpeaker.stop()
    const { text, images } = await completed(question, said)
    if (images.length) callPhotos = lastPhotos(question)
    if (turn !== turns) return markInterrupted(reply.id)
    await answerInCall(turn, question, reply, text, images.length)
  }
  return (heard: Heard) => void answer(heard)
}

/** The last photos of the call, as many as `own`, came with the question. */
async function answerInCall(
  turn: number,
  question: ChatMessage,
  reply: ChatMessage,
  text: string,
  own: number,
) {
  const photos = callPhotos
  if (photos.length) patchMessage(reply.id, { hint: READING_HINT })
  const history = historyOf(question)
  try {
    await runTurn({ replyId: reply.id, text, history, photos, own, spoken: true })
  } catch (error) {
    if (turn === turns) return failMessage(reply.id, error)
  }
  if (turn !== turns) markInterrupted(reply.id)
}

/** Hands over the photos of the input bar at once. Where the tutor hasn't asked for them, he asks what to do with them. */
export async function sendImagesOnly(): Promise<void> {
  const { attachments } = useMainChat.getState()
  const { call } = mainVoice
  if (!call.calling || !attachments.length) return
  call.sleep.wake('手动发送图片')
  const turn = ++turns
  mainSpeaker.stop()
  useMainChat.setState({ attachments: [] })
  const images = await storeDataUrls(attachments)
  const areWanted = call.calling && turn === turns && arePhotosWanted()
  const shown = addPupilMessage('', { images, source: 'text' })
  if (call.calling) callPhotos = lastPhotos(shown)
  if (areWanted) return answerInCall(turn, shown, addPendingReply(), '', images.length)
  const receipt = addNotice('receipt', RECEIPT_REPLY)
  if (call.calling && turn === turns) mainSpeaker.speak(RECEIPT_REPLY, receipt.id)
}

/** The speaker button of a reply. */
export const toggleSpeakMessage = (message: ChatMessage): void =>
  void mainVoice.toggleSpeak(displayedText(message), message.id)

/** Nothing is said about a call that ends because its room is left. */
function leaveRoom(): void {
  if (mainVoice.call.calling) {
    turns++
    stopRequests()
  }
  mainVoice.stopAll()
}

/** Whoever leaves the room leaves no microphone on. */
export function watchMainVoice(): () => void {
  const end = useNavigation.subscribe(({ module }, before) => {
    if (before.module === 'chat' && module !== 'chat') leaveRoom()
  })
  return () => {
    end()
    leaveRoom()
  }
}
