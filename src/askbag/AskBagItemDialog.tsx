/*
 * Collects the text and subject of one question, typed or dictated, and hands them trimmed to
 * onSubmit. Whether that adds or updates is decided by the caller; item only supplies the starting
 * values and the wording. An empty answer closes the dialog, while any other answer is shown as
 * the problem and leaves the input in place for another try.
 */
import { useId, useState } from 'react'
import { ASKBAG_TEXT_MAX, type AskBagItem } from '../../common/records/study'
import { leaveWork } from '../register/leaveWork'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { TextArea } from '../ui/controls/TextArea'
import { TextField } from '../ui/controls/TextField'
import { withSaid } from '../voice/dictation'
import { useDictation } from '../voice/hooks'
import styles from './AskBagItemDialog.module.css'

const VOICE_WORDS = {
  idle: '🎤 说一句话登记',
  opening: '正在打开麦克风…',
  recording: '录音中…（点一下结束）',
  recognising: '听写中…',
}

type AskBagItemDialogProps = {
  /** The question that is changed; without one a new one is added. */
  item?: Pick<AskBagItem, 'text' | 'subject'>
  /**
   * Suggestions for the datalist; a subject outside them can still be typed.
   */
  subjects: readonly string[]
  onClose: () => void
  /** Answers why it could not be stored; empty when it was. */
  onSubmit: (text: string, subject: string) => Promise<string>
}

export function AskBagItemDialog({ item, subjects, onClose, onSubmit }: AskBagItemDialogProps) {
  // The item is read on mount alone. To edit another question the dialog has to be unmounted
  // first, as the ledger does by clearing its edited state.
  const [text, setText] = useState(item?.text ?? '')
  const [subject, setSubject] = useState(item?.subject ?? '')
  const [error, setError] = useState('')
  const [saving, setSaving] = useState(false)
  const known = useId()
  // Dictated words are merged into the text as it is when they arrive, hence the updater function:
  // the pupil may have typed meanwhile. The slice is needed because maxLength limits typing, not
  // values set by code. With three characters too many after merging, the last three are dropped.
  // Empty speech leaves the text alone and shows a hint.
  const { phase, toggle } = useDictation('askbag', {
    onText: (said) => {
      if (said) setText((now) => withSaid(now, said).slice(0, ASKBAG_TEXT_MAX))
      else setError('没听清，再点一次说一遍吧。')
    },
    onProblem: setError,
  })
  // Compares untrimmed values, so one added space already counts as a change when the dialog is
  // left.
  const changed = text !== (item?.text ?? '') || subject !== (item?.subject ?? '')

  // Failure has to come back as text: what follows the await, setSaving(false) included, runs when
  // the promise resolves, not when it rejects.
  const submit = async () => {
    setSaving(true)
    setError('')
    const problem = await onSubmit(text.trim(), subject.trim())
    setSaving(false)
    if (problem) setError(problem)
    else onClose()
  }
  return (
    <ModalDialog
      title={item ? '编辑疑问' : '登记疑问'}
      width="s"
      mask={{ 'data-act': 'agbd-mask' }}
      data-act="agbd-box"
      head={{ 'data-act': 'agbd-title' }}
      onClose={() => void leaveWork(changed, onClose, saving)}
      saving={saving}
      bodyClass={styles.body}
      foot={
        <>
          <Button data-act="agbd-cancel" disabled={saving} onClick={onClose}>
            取消
          </Button>
          <Button
            look="main"
            data-act="agbd-ok"
            disabled={!text.trim() || phase !== 'idle'}
            busy={saving}
            onClick={() => void submit()}
          >
            {saving ? '保存中…' : item ? '保存' : '登记'}
          </Button>
        </>
      }
    >
      <div className={styles.text}>
        <TextArea
          label="没懂的那一句"
          data-act="agbd-text"
          data-first-focus
          rows={4}
          maxLength={ASKBAG_TEXT_MAX}
          placeholder="直接写下来，或点下面那颗麦克风说出来"
          value={text}
          onValue={setText}
        />
        <span data-act="agbd-count" className={styles.count}>
          {text.length} / {ASKBAG_TEXT_MAX}
        </span>
      </div>
      <Button
        size="l"
        wide
        look={phase === 'recording' ? 'main' : 'quiet'}
        data-act="agbd-voice"
        data-state={phase}
        title="点一下开始说，再点一下结束；说出来的话会填进上面的框里"
        disabled={phase === 'recognising'}
        busy={phase === 'opening'}
        onClick={single(() => {
          // Clears the old message first, because the dictation may report a new one through the
          // same state.
          setError('')
          toggle()
        })}
      >
        {VOICE_WORDS[phase]}
      </Button>
      <TextField
        label="科目（可不填）"
        data-act="agbd-subject"
        placeholder="比如：物理"
        list={known}
        value={subject}
        onValue={setSubject}
      />
      <datalist id={known}>
        {subjects.map((one) => (
          <option key={one} value={one} />
        ))}
      </datalist>
      {error && <Problem data-act="agbd-err">{error}</Problem>}
    </ModalDialog>
  )
}
