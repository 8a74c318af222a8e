import { useStore } from 'zustand'
import { Badge } from '../ui/controls/Badge'
import { mainSpeaker, useMainChat } from './mainChat'
import { mainVoice } from './mainVoice'

/** In the top bar: what the conversation is doing while it does something. */
export function ChatStatus() {
  const calling = useStore(mainVoice.call.state, ({ phase }) => phase === 'on')
  const hearing = useStore(mainVoice.call.vad.state, ({ userSpeaking }) => userSpeaking)
  const recording = useStore(mainVoice.recorder.state, (state) => state.recording)
  const speaking = useStore(mainSpeaker.state, ({ isPlaying }) => isPlaying)
  const busy = useMainChat((state) => state.busy)
  if (calling) {
    const what = hearing ? '你在说' : speaking ? 'AI 朗读中（可插话）' : '聆听中（可随时插话）'
    return <Badge tone="right">通话中 · {what}</Badge>
  }
  if (recording) return <Badge tone="wrong">语音 录音中…</Badge>
  if (speaking) return <Badge tone="right">语音 朗读中</Badge>
  return busy ? <Badge>AI 思考中…</Badge> : null
}
