import { useState, type FocusEvent } from 'react'
import {
  codeOfTypeId,
  collectsMistakes,
  LEGACY_LABEL_TO_CODE,
  nextTypeId,
  TYPE_CODES,
  type TypeCode,
} from '../../../common/assignment/types'
import type { AssignTypeEntry } from '../../../common/records/assignment'
import { bridge } from '../../bridge'
import { effectiveAssignTypes, effectiveSubjects, moveItem } from '../../assignment/dictionary'
import { resolveTypeFeature, setTypeFeatures, TYPE_HANDLING_LABELS } from '../../assignment/features'
import { Problem } from '../../ui/controls/Note'
import { Select } from '../../ui/controls/Select'
import { useReading } from '../../window/keepReading'
import { notesOf } from '../../window/notes'
import { currentDraft, editDraft, useDraft } from '../draft'
import { AddRow, EditRows } from '../EditRows'
import { Group } from '../Group'

const HANDLING = '按哪类作业处理'

const without = <T,>(list: readonly T[], at: number) => list.filter((_, index) => index !== at)

/** The ids of removed types by their names: a slip may be noticed days later. */
const removed = notesOf<string>('vesko.types.removed')

/** The id that a type had before it was removed by a slip; whatever is stored under it belongs to the type again. */
function formerId(label: string, code: TypeCode, types: readonly AssignTypeEntry[]): string | undefined {
  const id = removed.about(label) ?? LEGACY_LABEL_TO_CODE.get(label)
  // Nobody has to know how it was handled, but whoever chooses another way means another type.
  const fits = !!id && (code === 'other' || code === codeOfTypeId(id))
  return fits && !types.some((type) => type.id === id) ? id : undefined
}

/**
 * While somebody types in a list it stays as typed. Cleaned at every key, an emptied row would vanish, and the rest of
 * the new name would go into the next one; and no name could get a blank in its middle.
 */
function useRows<T>(stored: T[] | undefined, clean: (list: T[] | undefined) => T[]) {
  const [typing, setTyping] = useState(false)
  return {
    rows: (typing && stored) || clean(stored),
    type: () => setTyping(true),
    onBlur: (event: FocusEvent<HTMLElement>) =>
      event.currentTarget.contains(event.relatedTarget) || setTyping(false),
  }
}

export const DictionaryPane = () => (
  <>
    <Subjects />
    <Types />
  </>
)

function Subjects() {
  const list = useRows(
    useDraft((draft) => draft.subjects),
    effectiveSubjects,
  )
  const subjects = list.rows
  const write = (list: readonly string[]) => editDraft({ subjects: [...list] })
  return (
    <Group title={`科目定义 ${subjects.length} 项`}>
      <div data-act="set-dict-subjects" onBlur={list.onBlur}>
        <EditRows
          prefix="set-dict-subject"
          rows={subjects.map((text) => ({ text, mark: { 'data-value': text } }))}
          max={12}
          nameOf={(at) => `第 ${at + 1} 个科目`}
          onText={(at, text) => {
            list.type()
            write(subjects.with(at, text))
          }}
          onMove={(at, step) => write(moveItem(subjects, at, step))}
          onRemove={(at) => write(without(subjects, at))}
          lastStays="至少保留一个科目"
        />
      </div>
      <AddRow
        prefix="set-dict-subject"
        placeholder="新增科目，如：道德与法治"
        max={12}
        taken={subjects}
        onAdd={(text) => write([...subjects, text])}
      />
    </Group>
  )
}

function Types() {
  const list = useRows(
    useDraft((draft) => draft.assignTypes),
    effectiveAssignTypes,
  )
  const types = list.rows
  const [code, setCode] = useState<TypeCode>('other')
  const write = (list: readonly AssignTypeEntry[]) =>
    editDraft({ assignTypes: list.map((entry) => ({ ...entry })) })
  const homework = useReading('作业', () => bridge.listAssignmentHeads())
  const kept = homework.value?.map(({ type }) => type)
  const add = (label: string) => {
    const { typeFeatures } = currentDraft()
    const former = formerId(label, code, types)
    const isGone = !types.some((type) => type.id === code)
    // Whoever replaces 试卷/练习 by 卷子 wants its mistakes as before, though earlier papers are called by the new name.
    const heir = isGone && collectsMistakes(code) ? code : undefined
    const id =
      former ?? heir ?? nextTypeId(types, code, [...(kept ?? []), ...Object.keys(typeFeatures ?? {})])
    write([...types, { id, label, code: codeOfTypeId(id) }])
    // Further types follow the first one of their code, but not once it was removed.
    if (!former && typeFeatures?.[code] && isGone) {
      editDraft({ typeFeatures: { ...typeFeatures, [id]: resolveTypeFeature(null, id) } })
    }
    setCode('other')
  }
  // Homework of a removed type goes on as before, also that of another pupil on this computer. What is stored for the
  // type here keeps its id from being given away.
  const remove = (at: number) => {
    removed.note(types[at]!.label, types[at]!.id)
    editDraft({ typeFeatures: setTypeFeatures(currentDraft().typeFeatures, types[at]!.id, {}) })
    write(without(types, at))
  }
  return (
    <Group
      title={`作业类型定义 ${types.length} 项`}
      hint={`名称可随时改；类型码由系统固定，新增时选「${HANDLING}」即可。`}
    >
      <div data-act="set-dict-types" onBlur={list.onBlur}>
        <EditRows
          prefix="set-dict-type"
          rows={types.map(({ id, label }) => ({
            text: label,
            mark: { 'data-id': id },
            more: <code title={`固定类型码（${codeOfTypeId(id)}），不可改`}>{id}</code>,
          }))}
          max={10}
          nameOf={(at) => `「${types[at]?.label}」的显示名`}
          onText={(at, label) => {
            list.type()
            write(types.map((entry, index) => (index === at ? { ...entry, label } : entry)))
          }}
          onMove={(at, step) => write(moveItem(types, at, step))}
          onRemove={remove}
          lastStays="至少保留一个类型"
        />
      </div>
      <AddRow
        prefix="set-dict-type"
        placeholder="新增类型，如：听写"
        max={10}
        taken={types.map(({ label }) => label)}
        onAdd={kept && add}
        more={
          <Select
            size="s"
            data-act="set-dict-type-code"
            aria-label={HANDLING}
            title="决定这个类型的页签、流程与完成门禁"
            value={code}
            onValue={(value) => setCode(value as TypeCode)}
          >
            {TYPE_CODES.map((key) => (
              <option key={key} value={key}>
                {TYPE_HANDLING_LABELS[key]}
              </option>
            ))}
          </Select>
        }
      />
      {homework.problem && <Problem>{homework.problem}</Problem>}
    </Group>
  )
}
