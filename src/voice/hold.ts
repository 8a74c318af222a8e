/** One host at a time talks and listens; another that wants to asks the pupil first. */
import { relativeDayLabel } from '../../common/time/labels'
import { isDayStr } from '../../common/time/days'
import { askConfirm } from '../window/overlays'
import { getChatSessions, type VoiceMode } from '../conversation/sessions'
import { stopAllSpeakers } from './speaking'

export type Ask = (message: string) => Promise<boolean>

/** How each host ends its call or recording when the pupil gives the voice to another. */
const endings = new Map<string, () => void>()

/** The hosts by what their keys begin with. */
const PLACES = [
  ['chat', '当前对话'],
  ['kb:', '作业答疑'],
  ['sel', '划选朗读'],
  ['report', '学情分析'],
  ['companion', '陪伴'],
  ['mastery:', '过关检测'],
  ['talk:', '讲解'],
  ['recite-ai:', '背诵'],
  ['read-aloud:', '朗读'],
] as const

export function voiceHolderLabel(key?: string): string {
  const place = PLACES.find(([prefix]) => key?.startsWith(prefix))
  if (place) return place[1]
  return isDayStr(key) ? relativeDayLabel(key) : '另一处对话'
}

/** The question that a host may ask before it takes the voice from another. */
export const askTakeover: Ask = (text) =>
  askConfirm({ title: '麦克风正被另一处用着', text, okText: '继续（中断那边）' })

/**
 * Takes microphone and speaker for a host. Without `ask` another holder keeps them. `onTaken` has to end what the
 * host does with them at once, because the next one is about to start.
 */
export async function requestVoice(
  key: string,
  mode: VoiceMode,
  ask?: Ask,
  onTaken?: () => void,
): Promise<boolean> {
  const { acquireVoice, forceVoice, voiceHolder } = getChatSessions()
  if (!acquireVoice(key, mode)) {
    const holder = voiceHolder()!
    const doing = holder.mode === 'call' ? '实时通话' : '朗读'
    const question = `「${voiceHolderLabel(holder.key)}」正在${doing}中。继续会先中断那边的${doing}（麦克风和扬声器同一时刻只能归一处），确定吗？`
    if (!ask || !(await ask(question))) return false
    endVoice(key)
    forceVoice(key, mode)
  }
  if (onTaken) endings.set(key, onTaken)
  return true
}

/** Ends every reading, call and recording of the page at once, except those of the host itself. */
export function endVoice(by?: string): void {
  stopAllSpeakers()
  const holder = getChatSessions().voiceHolder()
  if (!holder || holder.key === by) return
  const end = endings.get(holder.key)
  endings.delete(holder.key)
  end?.()
}
