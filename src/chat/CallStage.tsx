/*
 * Turns the current phase of the main call into an icon, a title and a hint, with the live caption
 * below them. The phase picks the entry in the table as well as the class of the face, and the
 * section isn't drawn while there is no phase.
 */
import { AudioLines, Ear, MessageCircleMore, Mic, Moon, PhoneCall } from 'lucide-react'
import { cx } from '../ui/controls/cx'
import { useMainCallPhase, type CallPhase } from './callPhase'
import styles from './CallStage.module.css'
import { WAKE_PHRASE } from '../voice/CallSleep'
import { LiveCaption } from '../voice/LiveCaption'
import { mainVoice } from './mainVoice'

/**
 * The `Record` type makes a new phase fail to compile until it has its words here.
 */
const PHASES: Record<CallPhase, { Icon: typeof Ear; title: string; text: string }> = {
  connecting: { Icon: PhoneCall, title: '正在接通…', text: '电脑问要不要用麦克风时，选「允许」' },
  sleeping: { Icon: Moon, title: '我打了个盹', text: `叫我的名字「${WAKE_PHRASE}」，我就醒` },
  hearing: { Icon: Ear, title: '我在听你说', text: '说完停一停，我就回答' },
  speaking: { Icon: AudioLines, title: '我在说', text: '想插话？直接开口，我会停下来听' },
  thinking: { Icon: MessageCircleMore, title: '我在想', text: '马上回答你' },
  listening: { Icon: Mic, title: '轮到你说了', text: '直接开口就行，不用按按钮' },
}

/** The call at a glance, also for those who hardly read yet: whose turn it is, and what to do. */
export function CallStage() {
  const phase = useMainCallPhase()
  // Has to come before the lookup, which would have nothing to take apart without a phase.
  if (!phase) return null
  const { Icon, title, text } = PHASES[phase]
  return (
    <section data-act="call-stage" data-phase={phase} aria-label="实时通话" className={styles.stage}>
      <span aria-hidden className={cx(styles.face, styles[phase])}>
        <Icon />
      </span>
      <div role="status" className={styles.words}>
        <strong>{title}</strong>
        <span>{text}</span>
      </div>
      <LiveCaption call={mainVoice.call} act="chat-stream-caption" className={styles.caption} />
    </section>
  )
}
