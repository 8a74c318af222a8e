/** Talking with the tutor: one sentence by the microphone button, or a live call. */
import { bridge } from '../bridge'
import { useNavigation } from '../window/navigation'
import { storeDataUrls } from '../images/references'
import { isFillerOnly, matchStopCommand, micUnavailableText, withoutPunctuation } from '../voice/commands'
import { WAKE_PHRASE } from '../voice/CallSleep'
import { askTakeover, requestVoice } from '../voice/hold'
import { Recorder } from '../voice/Recorder'
import { VoiceCall } from '../voice/VoiceCall'
import { stopRequests, stopTurn } from './chatRequests'
import { isEcho } from './echo'
import { lastPhotos, mainSpeaker, READING_HINT, runTurn, useMainChat } from './mainChat'
import {
  addNotice,
  addPendingReply,
  addPupilMessage,
  addReply,
  failMessage,
  findMessage,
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
import { getChatSessions, MAIN_CHAT_KEY, useChatSessions } from '../conversation/sessions'

type Wav = Uint8Array<ArrayBuffer>

const CONNECTED = `${CALL_NOTICE_PREFIX}已接通。直接开口说就行；我在说话时你也可以随时插话。对我说"停"立即终止回答，说"别读了"只关声音。我回答结束满 30 秒没听到你说话就会打盹，届时说一声"${WAKE_PHRASE}"就能叫我起来。点"终止实时通话"结束。`

export const mainRecorder = new Recorder()

export const mainCall = new VoiceCall(MAIN_CHAT_KEY, mainSpeaker, {
  onText: (text) => void handleUtterance(text),
  onUtterance: (wav) => void handleUtterance(wav),
  onWake: (text) => {
    epoch++
    mainSpeaker.speak(text, addNotice('wake', text).id)
  },
  onNotice: (text) => {
    if (text.startsWith(MIC_NOTICE_PREFIX)) addReply(text)
    else addNotice('wake', text)
  },
  onTaken: () => endCall('挂断'),
})

/** Raised by whatever makes the running turn of a call worthless. */
let epoch = 0
/** Raised by every utterance: of two that are being recognised only the newer counts. */
let utterances = 0
/** Shown in this call, and looked at with all its questions. */
let callPhotos: string[] = []

const setBusy = (busy: boolean) => useMainChat.setState({ busy })

// One sentence by the button

/** Raised by every press and by leaving, so that a late permission starts no recording. */
let presses = 0

export async function toggleMainMic(): Promise<void> {
  if (mainSpeaker.speakingId) return mainSpeaker.stop()
  if (!mainCall.off) return
  const press = ++presses
  if (mainRecorder.active) {
    const recording = mainRecorder.stop()
    giveBack()
    if (recording) await sendVoiceMessage(recording.wav)
    return
  }
  if (useMainChat.getState().busy) stopTurn()
  if (!(await requestVoice(MAIN_CHAT_KEY, 'speak', askTakeover, dropRecording))) return
  if (press !== presses) return giveBack()
  try {
    await mainRecorder.start()
  } catch (error) {
    giveBack()
    addReply(micUnavailableText((error as Error).message))
  }
}

/** A call, a recording or a reading that goes on keeps the voice. */
function giveBack(): void {
  if (!mainRecorder.active && !mainSpeaker.speakingId) getChatSessions().releaseVoice(MAIN_CHAT_KEY, 'speak')
}

function dropRecording(): void {
  presses++
  mainRecorder.cancel()
  giveBack()
}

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

async function sendVoiceMessage(wav: Wav): Promise<void> {
  await chatIdle()
  mainSpeaker.stop()
  setBusy(true)
  const photos = lastPhotos()
  const question = addPupilMessage(VOICE_PENDING_SLOW_TEXT, { source: 'voice' })
  const reply = addPendingReply(photos.length ? READING_HINT : undefined)
  let text = ''
  try {
    text = (await bridge.transcribeAudio(wav)).trim()
    patchMessage(question.id, { text: text || VOICE_EMPTY_TEXT })
    if (!text) return settleMessage(reply.id, { text: NOT_HEARD_REPLY })
    if (isFillerOnly(text)) {
      patchMessage(question.id, { interrupted: true })
      return settleMessage(reply.id, { text: VOICE_IGNORED_TEXT, interrupted: true })
    }
    const command = matchStopCommand(text)
    if (command) {
      removeMessage(reply.id)
      if (command === 'stop_output') stopRequests()
      return mainSpeaker.stop()
    }
    const history = voiceHistory(mainMessages(), question)
    // A pupil who has left the room reads the answer when he comes back.
    const spoken = useNavigation.getState().module === 'chat'
    await runTurn({ replyId: reply.id, text, history, photos, fresh: false, spoken })
  } catch (error) {
    if (!text) patchMessage(question.id, { text: NOT_HEARD_TEXT, interrupted: true })
    failMessage(reply.id, error)
  } finally {
    setBusy(false)
  }
}

// The live call

let unwatch = () => {}

/** Tells the call what happens around it, which decides when it may doze off. */
function watchConversation(): void {
  const tell = () => {
    const messages = mainMessages()
    const busy = messages.some(({ pending, writing }) => pending ?? writing)
    mainCall.update({ sleep: true, busy, activity: messages })
  }
  unwatch()
  unwatch = useChatSessions.subscribe(tell)
  tell()
}

export async function toggleMainCall(): Promise<void> {
  if (!mainCall.off) return endCall('挂断')
  dropRecording()
  callPhotos = []
  if (!(await mainCall.start(askTakeover))) return
  stopRequests()
  watchConversation()
  addReply(CONNECTED)
}

/** Ends what the call does; `silent` when the pupil has gone elsewhere. */
export function endCall(reason: string, silent = false): void {
  const { calling } = mainCall
  unwatch()
  mainCall.stop(reason)
  epoch++
  callPhotos = []
  if (!calling) return
  stopRequests()
  if (!silent) addReply(`${CALL_NOTICE_PREFIX}已结束。需要继续可以随时再接通。`)
}

/** Hands over the photos of the input bar at once, and asks what to do with them. */
export async function sendImagesOnly(): Promise<void> {
  const { attachments } = useMainChat.getState()
  if (!mainCall.calling || !attachments.length) return
  mainCall.sleep.wake('手动发送图片')
  const turn = ++epoch
  mainSpeaker.stop()
  useMainChat.setState({ attachments: [] })
  const images = await storeDataUrls(attachments)
  addPupilMessage('', { images, source: 'text' })
  const receipt = addNotice('receipt', RECEIPT_REPLY)
  if (!mainCall.calling) return
  callPhotos = images
  if (turn === epoch) mainSpeaker.speak(RECEIPT_REPLY, receipt.id)
}

/** One utterance: its text from live recognition, or a recording that is still to be recognised. */
async function handleUtterance(said: Wav | string): Promise<void> {
  const utterance = ++utterances
  let turn = epoch
  const stale = () => utterance !== utterances || turn !== epoch
  const question = addPupilMessage(VOICE_PENDING_TEXT, { source: 'voice' })
  const reply = addPendingReply()
  let text = ''
  const abandon = () => {
    patchMessage(question.id, text ? { text } : { text: VOICE_EMPTY_TEXT, interrupted: true })
    markInterrupted(reply.id)
  }
  const drop = () => {
    patchMessage(question.id, { text: text || VOICE_EMPTY_TEXT, interrupted: true })
    removeMessage(reply.id)
  }
  try {
    text = (typeof said === 'string' ? said : await bridge.transcribeAudio(said)).trim()
    if (stale()) return abandon()
    const speaking = mainSpeaker.speakingId
    if (!text) {
      drop()
      if (!speaking) addNotice('asr-empty', NOT_HEARD_TEXT)
      return
    }
    const command = matchStopCommand(text)
    // What comes in during a reading may be the reading itself, or a scrap of noise.
    const noise =
      speaking && (isEcho(text, findMessage(speaking)?.text) || withoutPunctuation(text).length <= 3)
    if (!command && (noise || isFillerOnly(text))) return drop()
    if (command) {
      patchMessage(question.id, { text })
      removeMessage(reply.id)
      if (command === 'stop_output') {
        epoch++
        stopRequests()
      }
      return mainSpeaker.stop()
    }

    turn = ++epoch
    mainSpeaker.stop()
    const { attachments } = useMainChat.getState()
    useMainChat.setState({ attachments: [] })
    const images = await storeDataUrls(attachments)
    if (images.length) callPhotos = images
    patchMessage(question.id, { text, ...(images.length && { images }) })
    if (turn !== epoch) return abandon()
    const photos = callPhotos
    if (photos.length) patchMessage(reply.id, { hint: READING_HINT })
    const history = voiceHistory(mainMessages(), question)
    await runTurn({ replyId: reply.id, text, history, photos, fresh: images.length > 0, spoken: true })
    if (turn !== epoch) markInterrupted(reply.id)
  } catch (error) {
    if (turn !== epoch) return abandon()
    if (!text) patchMessage(question.id, { text: NOT_HEARD_TEXT, interrupted: true })
    failMessage(reply.id, error)
  }
}

/** The speaker button of a reply. */
export const toggleSpeakMessage = (message: ChatMessage): void =>
  void mainSpeaker.toggle(displayedText(message), message.id, askTakeover)

function leaveRoom(): void {
  endCall('切走对话页', true)
  dropRecording()
  mainSpeaker.stop()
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
