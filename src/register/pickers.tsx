import type { ComponentProps } from 'react'
import { subjectOptions, typeOptions, useDictionary } from '../assignment/dictionary'
import { Select } from '../ui/controls/Select'

type PickerProps = Omit<ComponentProps<typeof Select>, 'value' | 'children'> & {
  value: string
  /** Offers to choose nothing, in these words. */
  none?: string
}

export function SubjectPicker({ value, none = value ? undefined : '未填', ...rest }: PickerProps) {
  const { subjects } = useDictionary()
  return (
    <Select data-act="assign-subject-select" {...rest} value={value}>
      {none !== undefined && (
        <option value="" data-act="assign-subject-empty">
          {none}
        </option>
      )}
      {subjectOptions(subjects, value).map((subject) => (
        <option key={subject} value={subject} data-act="assign-subject-opt" data-subject={subject}>
          {subject}
        </option>
      ))}
    </Select>
  )
}

export function TypePicker({ none, value, ...rest }: PickerProps) {
  const { types } = useDictionary()
  return (
    <Select data-act="assign-type-select" {...rest} value={value}>
      {none !== undefined && (
        <option value="" data-act="assign-type-empty">
          {none}
        </option>
      )}
      {typeOptions(types, value).map(({ id, label }) => (
        <option key={id} value={id} data-act="assign-type-opt" data-type={id}>
          {label}
        </option>
      ))}
    </Select>
  )
}
