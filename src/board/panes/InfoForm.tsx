import { useState } from 'react'
import { create } from 'zustand'
import { tabName } from '../../../common/names'
import type { Assignment } from '../../../common/records/assignment'
import { isDayStr } from '../../../common/time/days'
import { dateTimeToMinute } from '../../../common/time/labels'
import { applyAssignmentPatch } from '../../assignment/actions'
import { subjectOptions, typeOptions, useDictionary } from '../../assignment/dictionary'
import { useDoneBeforeLabel } from '../../assignment/features'
import { isAssignmentDone } from '../../../common/assignment/done'
import { Button } from '../../ui/controls/Button'
import { Checkbox } from '../../ui/controls/Checkbox'
import { DateField } from '../../ui/controls/DateField'
import { Select } from '../../ui/controls/Select'
import { TextField } from '../../ui/controls/TextField'
import { useTimed } from '../../ui/controls/useTimed'
import styles from './ContentPane.module.css'

type Facts = Pick<Assignment, 'subject' | 'title' | 'type' | 'date'>

/** What was changed and not saved yet, by assignment: it outlives a look at another one. */
const useChanges = create<Record<string, Partial<Facts> | undefined>>(() => ({}))

/** The facts of the assignment. Only what the pupil changed differs from the record, which may change meanwhile. */
export function InfoForm({ assignment }: { assignment: Assignment }) {
  const { id, subject, title, type, date, createdAt } = assignment
  const { subjects, types } = useDictionary()
  const doneBefore = useDoneBeforeLabel(type)
  const changed = useChanges((changes) => changes[id])
  const [saving, setSaving] = useState(false)
  const [saved, setSaved] = useTimed<true>(1600)
  /** What the field said that the pupil is in, since the homework may get its names only now. */
  const [held, setHeld] = useState<Partial<Facts>>()
  const form: Facts = { subject, title, type, date, ...held, ...changed }
  const differs = form.subject !== subject || form.title !== title || form.type !== type || form.date !== date
  const unsaved = !!changed && differs
  const set = (change: Partial<Facts>) => useChanges.setState({ [id]: { ...changed, ...change } })

  const field = (name: 'subject' | 'title' | 'type') => ({
    'data-act': `content-${name}`,
    value: form[name],
    onValue: (value: string) => set({ [name]: value }),
    onFocus: () => setHeld({ [name]: form[name] }),
    onBlur: () => setHeld(undefined),
  })

  const save = async () => {
    setSaving(true)
    const given = Object.entries({
      subject: form.subject.trim(),
      title: form.title.trim(),
      type: form.type,
      date: isDayStr(form.date) ? form.date : date,
    })
    // The view follows a date that is stored, so it is only sent when it is a new one.
    const news = given.filter(([key, value]) => value !== assignment[key as keyof Facts])
    const stored = await applyAssignmentPatch(id, Object.fromEntries(news))
    setSaving(false)
    if (!stored) return
    // What was typed while it was being saved is still to be saved.
    const later = Object.entries(useChanges.getState()[id] ?? {}).filter(
      ([key, value]) => value !== form[key as keyof Facts],
    )
    useChanges.setState({ [id]: later.length > 0 ? Object.fromEntries(later) : undefined })
    setSaved(true)
  }
  const created = createdAt ? dateTimeToMinute(createdAt) : ''
  return (
    <section className={styles.section}>
      {/* Beside the heading it is in view whichever field was changed. */}
      <header className={styles.head}>
        <h4>作业信息</h4>
        <Button
          size="s"
          look={unsaved ? 'main' : 'plain'}
          data-act="content-save"
          disabled={!differs && !saved}
          busy={saving}
          onClick={() => void save()}
        >
          {saved && !unsaved ? '已保存' : '保存信息'}
        </Button>
      </header>
      <Select size="s" label="科目" {...field('subject')}>
        {/* Nobody chose the first one of the list, and saving another fact mustn't choose it either. */}
        {!form.subject && <option value="">未填</option>}
        {subjectOptions(subjects, form.subject).map((name) => (
          <option key={name}>{name}</option>
        ))}
      </Select>
      <TextField size="s" label="标题" placeholder="留空则用「科目 + 类型」" {...field('title')} />
      <Select size="s" label="类型" {...field('type')}>
        {typeOptions(types, form.type).map((entry) => (
          <option key={entry.id} value={entry.id}>
            {entry.label}
          </option>
        ))}
      </Select>
      <div data-act="content-date-fld">
        <DateField
          size="s"
          label="日期"
          data-act="content-date"
          className={styles.date}
          value={form.date}
          onValue={(value) => set({ date: value })}
        />
      </div>
      <Checkbox
        label={doneBefore}
        data-act="info-as-done"
        checked={assignment.directDone === true && isAssignmentDone(assignment)}
        disabled
        title={`要改完成状态，请到「${tabName('submit', type)}」页`}
      />
      <p
        data-act="content-created-fld"
        className={styles.faint}
        title={created ? `这份作业登记于 ${created}` : '这份作业没有登记时间'}
      >
        登记时间 <span data-act="content-created">{created || '—'}</span>
      </p>
    </section>
  )
}
