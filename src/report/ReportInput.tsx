import { create } from 'zustand'
import { ChatInputBar, type HandedText } from '../chat/ChatInputBar'
import type { useVoiceSurface } from '../voice/hooks'
import { reportTalk } from './ReportTalk'

/** What is written but not sent waits while somebody looks into another room. */
const useDraft = create(() => ({ text: '' }))

export const reportDraft = (): string => useDraft.getState().text

const noPhotos: readonly string[] = []
const ignore = () => {}

type ReportInputProps = {
  running: boolean
  prefill: HandedText | undefined
  voiceAppend: HandedText
  voice: ReturnType<typeof useVoiceSurface>
  onSend: (text: string) => void
}

/** Where a question of one's own is written or spoken. */
export function ReportInput({ running, prefill, voiceAppend, voice, onSend }: ReportInputProps) {
  return (
    <ChatInputBar
      compact
      actBase="rp"
      placeholder={running ? undefined : '想问什么，直接说…（Enter 发送）'}
      text={useDraft((draft) => draft.text)}
      onText={(text) => useDraft.setState({ text })}
      prefill={prefill}
      voiceAppend={voiceAppend}
      busy={running}
      onSend={onSend}
      onStop={() => reportTalk.stop()}
      hideCallButton
      hideImageButtons
      attachments={noPhotos}
      onAttachImages={ignore}
      onRemoveAttachment={ignore}
      micIdleLabel="语音输入"
      micOpening={voice.micOpening}
      recording={voice.recording}
      elapsed={voice.elapsed}
      micBusy={voice.asrPending}
      speaking={voice.speakingId !== null}
      onMicToggle={() => {
        reportTalk.say('')
        // What was said before is still on its way into the box.
        if (!voice.asrPending) void voice.surface.toggleMic()
      }}
    />
  )
}
