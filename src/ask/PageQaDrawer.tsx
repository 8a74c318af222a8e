import type { ChatMessage } from '../../common/records/conversation'
import { Empty } from '../ui/controls/Empty'
import type { PageMaterial } from './material'
import type { KbChat } from './useKbChat'

export type PageQaDrawerProps = {
  block: string
  material: PageMaterial | undefined
  messages: readonly ChatMessage[]
  running: boolean
  error: string | undefined
  canRetry: boolean
  continuingId: string | undefined
  prefill?: { text: string; focus?: string; nonce: number }
  /** A picture as data URL. */
  injectedImage?: { dataUrl: string; nonce: number }
  onAsk: KbChat['ask']
  onStop: () => void
  onRetry?: () => void
  onContinue?: (message: ChatMessage) => void
  onClose?: () => void
  emptyHint?: string
  headingTitle?: string
  hideHeader?: boolean
  voiceKey?: string
  callPhase?: { key: string; label: string }
  companionCall?: {
    active: boolean
    onToggle: () => void
    userSpeaking: boolean
    recognizing: boolean
    sleeping: boolean
  }
  /** The host sends the attached pictures with what is said to it: it gets every change of their list. */
  voiceTakesAttachments?: { sync: (pictures: readonly string[]) => void }
}

export const PageQaDrawer = ({ emptyHint }: PageQaDrawerProps) => (
  <Empty title="答疑还在准备" text={emptyHint} />
)
