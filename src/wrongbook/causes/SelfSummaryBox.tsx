/*
 * An editor for a short summary that takes typing and dictation into the same text. Both ways in
 * go through one edit function, which updates the ref, the state and the host together. Submitting
 * hands over the trimmed text and leaves closing or clearing to the host.
 */
import { useRef, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Problem } from '../../ui/controls/Note'
import { single } from '../../ui/controls/single'
import { TextArea } from '../../ui/controls/TextArea'
import { withSaid } from '../../voice/dictation'
import { useDictation } from '../../voice/hooks'
import styles from './causes.module.css'

type SelfSummaryBoxProps = {
  /**
   * Read at mount only; a host that wants to replace the text has to give the box a new key.
   */
  text?: string
  /** Begins the marks of its controls, and names it among the holders of the microphone. */
  prefix: string
  /** Every edit, so that its host can keep what isn't sent yet. */
  onText?: (text: string) => void
  onCancel: () => void
  onSubmit: (text: string) => void
}

/**
 * Puts the caret behind the text when the box appears, and gets null when it goes. It stands
 * outside the component to stay the same function: a new one at each render would be called again
 * and throw the caret to the end while the pupil types.
 */
function writeOn(box: HTMLTextAreaElement | null): void {
  box?.focus()
  box?.setSelectionRange(box.value.length, box.value.length)
}

/** The pupil's own words for why a question went wrong, typed or spoken. */
export function SelfSummaryBox({
  text: first = '',
  prefix,
  onText,
  onCancel,
  onSubmit,
}: SelfSummaryBoxProps) {
  const [text, setText] = useState(first)
  const [problem, setProblem] = useState('')
  // A recognition takes seconds, in which the pupil types on.
  const newest = useRef(first)
  // The ref is set at once, the state only with the next render, so a result arriving in between
  // still builds on the latest text.
  const edit = (next: string) => {
    newest.current = next
    setText(next)
    onText?.(next)
  }
  const { phase, elapsed, toggle } = useDictation(prefix, {
    onText: (said) => {
      // Recognised words are added to what is there; an empty result leaves the text alone and
      // shows a hint.
      if (said) edit(withSaid(newest.current, said))
      else setProblem('没听清，再按一次说一遍吧。')
    },
    onProblem: setProblem,
  })
  const recording = phase === 'recording'
  const micWords = {
    idle: '🎤 语音输入',
    opening: '正在打开…',
    recording: `● 录音中 ${elapsed}s（点一下结束）`,
    recognising: '识别中…',
  }
  const summary = text.trim()
  // Waits for dictation to finish, so that words still being recognised aren't left out of what is
  // sent.
  const ready = !!summary && phase === 'idle'
  const submit = () => {
    // Enter gets here without passing the disabled button, so the check is repeated.
    if (ready) onSubmit(summary)
  }
  return (
    <div data-act={`${prefix}-box`} className={styles.summary}>
      <TextArea
        ref={writeOn}
        rows={3}
        aria-label="自我总结"
        data-act={`${prefix}-input`}
        placeholder="说说你为什么错在这道题上：哪儿没想明白、下次该怎么想…（可以打字，也可以点 🎤 说出来）"
        value={text}
        onValue={edit}
        onEnter={submit}
        className={styles.words}
      />
      {problem && <Problem data-act={`${prefix}-err`}>{problem}</Problem>}
      <div className={styles.buttons}>
        <Button
          size="s"
          data-act={`${prefix}-mic`}
          data-recording={recording || undefined}
          title={recording ? '再按一次结束录音并转成文字' : '说出来，转成文字填进上面'}
          busy={phase === 'opening' || phase === 'recognising'}
          className={styles.mic}
          onClick={single(() => {
            // Cleared before the toggle, so that a problem reported by the new attempt stays
            // visible.
            setProblem('')
            toggle()
          })}
        >
          {micWords[phase]}
        </Button>
        <span className={styles.space} />
        <Button size="s" look="plain" data-act={`${prefix}-cancel`} title="不总结了，收起" onClick={onCancel}>
          取消
        </Button>
        <Button
          size="s"
          look="main"
          data-act={`${prefix}-send`}
          title="交给老师：深剖错因并给出提升建议（回答在右侧答疑栏）"
          disabled={!ready}
          onClick={submit}
        >
          提交
        </Button>
      </div>
    </div>
  )
}
