/** What the input bar says in each of its states. */
import { WAKE_PHRASE } from '../voice/CallSleep'
import type { ChatInputBarProps } from './ChatInputBar'

export const LIVE_CALL = '实时通话'
export const END_CALL = '终止实时通话'

type Words = { label: string; title: string }

function callWords(props: ChatInputBarProps): Words {
  const { calling, callSleeping, userSpeaking, compact, voiceLocked } = props
  if (!calling) {
    if (voiceLocked) {
      const title = '另一会话正在使用语音（通话/朗读）。点此可切换过去'
      return { label: compact ? '通话（占用中）' : '实时通话（占用中）', title }
    }
    return { label: compact ? '通话' : LIVE_CALL, title: '接通后直接开口说话，AI 说话时也可插话' }
  }
  if (callSleeping) {
    const title = `通话休眠中（说"${WAKE_PHRASE}"可唤醒，或点此结束通话）`
    return { label: compact ? '终止 · 休眠中' : '终止通话 · 休眠中', title }
  }
  const title = '结束实时通话'
  if (userSpeaking) return { label: '终止通话 · 你在说…', title }
  return { label: compact ? '终止通话' : END_CALL, title }
}

function micWords(props: ChatInputBarProps): Words {
  const { micOpening, recording, elapsed = 0, micBusy, speaking, micIdleLabel, compact } = props
  if (micOpening) return { label: '正在打开…', title: '正在打开麦克风，看到「录音中」就可以说了' }
  if (recording) {
    const time = `${Math.floor(elapsed / 60)}:${String(elapsed % 60).padStart(2, '0')}`
    return { label: `录音中 ${time}`, title: '再点一次结束录音并识别' }
  }
  if (micBusy) return { label: '识别中…', title: '正在把刚才那句话转成文字' }
  if (speaking) return { label: '停止朗读', title: '停止朗读（只停止念，回复会继续输出）' }
  return {
    label: micIdleLabel ?? (compact ? '语音' : '语音输入'),
    title: '点击开始说话（再点一次结束）',
  }
}

function placeholder({ placeholder, calling, callSleeping, textInCall, busy }: ChatInputBarProps): string {
  if (placeholder !== undefined) return placeholder
  if (calling && callSleeping) return `休眠中 · 说"${WAKE_PHRASE}"唤醒我（此时说话不会被识别）`
  if (calling && textInCall) return '实时通话中 · 可以开口说，也可以打字 / 发图片'
  if (calling) return '实时通话中 · 直接开口说话即可（可粘贴图片）'
  if (busy) return 'AI 还在回答上一句，稍等一下就能输入…'
  return '不针对某项作业，在知识海洋里随意畅聊...'
}

export const barTexts = (props: ChatInputBarProps) => ({
  call: callWords(props),
  mic: micWords(props),
  placeholder: placeholder(props),
})
