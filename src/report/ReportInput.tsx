import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { ChatInputBar, type HandedText } from '../chat/ChatInputBar'
import { micUnavailableText } from '../voice/commands'
import { useDictation } from '../voice/hooks'
import type { Speaker } from '../voice/Speaker'
import { REPORT_VOICE_KEY, reportTalk } from './ReportTalk'

/** What is written but not sent waits while somebody looks into another room. */
const useDraft = create(() => ({ text: '' }))

const noPhotos: readonly string[] = []
const ignore = () => {}

type ReportInputProps = {
  running: boolean
  prefill: HandedText | undefined
  speaker: Speaker
  /** What is being read aloud. */
  speakingId: string | null
  onSend: (text: string) => void
}

/** Where a question of one's own is written or spoken. */
export function ReportInput({ running, prefill, speaker, speakingId, onSend }: ReportInputProps) {
  const [said, setSaid] = useState<HandedText>({ text: '', seq: 0 })
  const { phase, elapsed, toggle, cancel } = useDictation(REPORT_VOICE_KEY, {
    onText: (text) =>
      text ? setSaid(({ seq }) => ({ text, seq: seq + 1 })) : reportTalk.say('没听清，再点一次说一遍吧。'),
    onFailure: (error) => reportTalk.say(micUnavailableText((error as Error).message)),
  })
  // The microphone would only hear what is read.
  useEffect(() => {
    if (speakingId) cancel()
  }, [speakingId, cancel])
  return (
    <ChatInputBar
      compact
      actBase="rp"
      placeholder={running ? undefined : '想问什么，直接说…（Enter 发送）'}
      initialText={useDraft.getState().text}
      onText={(text) => useDraft.setState({ text })}
      prefill={prefill}
      voiceAppend={said}
      busy={running}
      onSend={onSend}
      onStop={() => reportTalk.stop()}
      hideCallButton
      hideImageButtons
      attachments={noPhotos}
      onAttachImages={ignore}
      onRemoveAttachment={ignore}
      micIdleLabel="语音输入"
      recording={phase === 'recording'}
      elapsed={elapsed}
      micBusy={phase === 'recognising'}
      speaking={speakingId !== null}
      onMicToggle={() => {
        reportTalk.say('')
        if (speakingId) speaker.stop()
        else toggle()
      }}
    />
  )
}
