/*
 * Draws the form for one question and holds nothing of it: the draft comes in from the parent, and
 * an edit goes back through onChange as a whole new draft. The draft also carries the preset that
 * it started from, which tells whether anything was changed. Saving and closing are left to the
 * parent.
 */
import type { ReportPreset } from '../../common/records/settings'
import { leaveWork } from '../register/leaveWork'
import { Button } from '../ui/controls/Button'
import { Select } from '../ui/controls/Select'
import { single } from '../ui/controls/single'
import { TextArea } from '../ui/controls/TextArea'
import { TextField } from '../ui/controls/TextField'
import { useEscape } from '../ui/layers/useEscape'
import { DEFAULT_PRESET_DAYS, PRESET_LABEL_MAX, PRESET_QUESTION_MAX, PRESET_WINDOWS } from './presets'
import styles from './PresetSide.module.css'

type Fields = Pick<ReportPreset, 'label' | 'question' | 'days'>

/** What is being written, and the question that it changes; none for a new one. */
export type PresetDraft = Fields & { preset?: ReportPreset }

/**
 * Serves twice: as the start of a new draft, and as what a new draft is compared with.
 */
const EMPTY: Fields = { label: '', question: '', days: DEFAULT_PRESET_DAYS }

/**
 * Spreading an undefined preset adds nothing, so a new draft is blank. The preset itself goes in
 * last and untouched, as the state before any edit.
 */
export const draftOf = (preset?: ReportPreset): PresetDraft => ({ ...EMPTY, ...preset, preset })

type PresetEditorProps = {
  draft: PresetDraft
  onChange: (draft: PresetDraft) => void
  /**
   * Gets no draft, since the parent already has the latest one from onChange.
   */
  onSave: () => void
  onCancel: () => void
}

/** Where the family writes a question of its own. */
export function PresetEditor({ draft, onChange, onSave, onCancel }: PresetEditorProps) {
  const { label, question, days, preset = EMPTY } = draft
  // Spaces alone don't count as filled in, and the save button stays disabled until both texts
  // have something else.
  const complete = label.trim() !== '' && question.trim() !== ''
  // Compared by value, so a letter typed and deleted again is no change, while a space added at
  // the end is one.
  const changed = label !== preset.label || question !== preset.question || days !== preset.days
  // Escape goes through leaveWork, which is told whether there are changes; the cancel button
  // calls onCancel directly.
  useEscape(() => void leaveWork(changed, onCancel), 'modal')
  return (
    <div data-act="rp-editor" className={styles.editor}>
      <TextField
        autoFocus
        size="s"
        label="问题标题"
        data-act="rp-edit-label"
        maxLength={PRESET_LABEL_MAX}
        placeholder="如：英语单词背了吗"
        value={label}
        onValue={(label) => onChange({ ...draft, label })}
      />
      <TextArea
        size="s"
        rows={3}
        label="具体要求"
        data-act="rp-edit-question"
        maxLength={PRESET_QUESTION_MAX}
        placeholder="点这一条时，真正想让老师做什么。如：把这段时间英语单词的听写记录和作业用时列出来，说说背单词这块要不要加时间。"
        value={question}
        onValue={(question) => onChange({ ...draft, question })}
      />
      <Select
        size="s"
        label="数据范围"
        data-act="rp-edit-days"
        hint="标题是给你看的，要求才是发给老师的原话；范围决定老师能翻多久的数据。"
        value={String(days)}
        onValue={(value) => onChange({ ...draft, days: Number(value) })}
      >
        {PRESET_WINDOWS.map(({ days, label }) => (
          <option key={days} value={days}>
            {label}
          </option>
        ))}
      </Select>
      <div className={styles.buttons}>
        <Button size="s" data-act="rp-edit-cancel" onClick={onCancel}>
          取消
        </Button>
        <Button
          look="main"
          size="s"
          data-act="rp-edit-save"
          title={complete ? '存下来' : '标题和要求都得填上'}
          disabled={!complete}
          onClick={single(onSave)}
        >
          保存
        </Button>
      </div>
    </div>
  )
}
