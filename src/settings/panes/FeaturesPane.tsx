/*
 * Shows which analyses may run by themselves after homework is registered, and below that a group
 * of feature choices for each homework type. Both parts read the draft, so a type that was just
 * added or renamed in it appears here too, and switches write back to the draft at once.
 */
import { DEFAULT_AUTO_EXEC } from '../../../common/assignment/types'
import type { AutoExecConfig } from '../../../common/records/assignment'
import { effectiveAssignTypes } from '../../assignment/dictionary'
import { Checkbox } from '../../ui/controls/Checkbox'
import { currentDraft, editDraft, useDraft } from '../draft'
import { Group } from '../Group'
import { ChoiceRow, TypeFeatureGroup } from '../TypeFeatureGroup'

/**
 * The keys are checked against AutoExecConfig by the compiler; each one names both the stored
 * switch and its data-act.
 */
const AUTO_RUN_GROUPS: readonly {
  title: string
  switches: readonly { key: keyof AutoExecConfig; label: string }[]
}[] = [
  {
    title: '知识大纲',
    switches: [
      { key: 'mapBrief', label: '思维导图' },
      { key: 'previewBrief', label: '知识清单' },
      { key: 'practiceMap', label: '边学边练' },
    ],
  },
  {
    title: '作后检查',
    switches: [
      { key: 'lectureReport', label: '检查结果' },
      { key: 'lectureWrong', label: '错题快讲' },
    ],
  },
]

export function FeaturesPane() {
  const stored = useDraft((draft) => draft.autoExec)
  const types = effectiveAssignTypes(useDraft((draft) => draft.assignTypes))
  // The defaults lie underneath, so a switch that was never stored shows its default, while a
  // stored false still wins. The handler below builds the same layers from currentDraft() and not
  // from this render, so that two quick changes do not undo each other.
  const autoExec = { ...DEFAULT_AUTO_EXEC, ...stored }
  return (
    <>
      <Group
        title="允许自动执行的解析功能"
        hint="登记作业后自动做好，等孩子打开时已经在那里；每一项都会用掉一些 Token。关掉的随时可以手动生成。"
      >
        <div>
          {AUTO_RUN_GROUPS.map(({ title, switches }) => (
            <ChoiceRow key={title} title={title}>
              {switches.map(({ key, label }) => (
                <Checkbox
                  key={key}
                  label={label}
                  data-act={`set-autoexec-${key}`}
                  checked={autoExec[key]}
                  onValue={(on) =>
                    editDraft({ autoExec: { ...DEFAULT_AUTO_EXEC, ...currentDraft().autoExec, [key]: on } })
                  }
                />
              ))}
            </ChoiceRow>
          ))}
        </div>
      </Group>
      <Group title="功能启用配置" hint="每种作业打开后有哪些页签和步骤。">
        {types.map((type) => (
          <TypeFeatureGroup key={type.id} type={type} types={types} />
        ))}
      </Group>
    </>
  )
}
