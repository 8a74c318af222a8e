/*
 * Lets the user pick a school stage and, for each kind of task, the model, whether it thinks
 * deeply and how hard. Stage and models come from the draft; single fields go back through
 * editModels, whereas switching the stage or restoring the defaults goes through stageModels and
 * runs asynchronously. What a restore changed is listed under the buttons until the next restore
 * begins or the stage is switched.
 */
import { SETTING } from '../../../common/names'
import { useState } from 'react'
import { STAGES } from '../../../common/assignment/types'
import type { ThinkSlot } from '../../../common/records/settings'
import { SLOTS } from '../../../common/settings/slots'
import { showToast } from '../../window/toast'
import { plainMessage } from '../../bridge'
import { Button } from '../../ui/controls/Button'
import { Checkbox } from '../../ui/controls/Checkbox'
import { Note } from '../../ui/controls/Note'
import { Segmented } from '../../ui/controls/Segmented'
import { TextField } from '../../ui/controls/TextField'
import type { PaneProps } from '../categories'
import { editDraft, editModels, useDraft } from '../draft'
import { EffortSelect } from '../EffortSelect'
import { Group, Line, Narrow } from '../Group'
import { MODEL_OPTIONS, ModelDirectory } from '../ModelDirectory'
import { restoreStageModels, switchStage, type PullResult } from '../stageModels'
import styles from './ModelsPane.module.css'

const CHAT = '文本对话'
const SOLVING = '内容识别+推理解析'

/**
 * Each slot is the key of the model id in the draft and the key into SLOTS. The order is part of
 * the meaning: the placeholder of visionExtract speaks of the row above, so it has to stay right
 * below vision.
 */
const ROWS: readonly { slot: ThinkSlot; label: string; placeholder?: string; note?: string }[] = [
  { slot: 'llm', label: CHAT },
  { slot: 'llmFast', label: '语音/通话快速模型' },
  { slot: 'llmDeep', label: SETTING.deepModel },
  {
    slot: 'llmJudge',
    label: '判题/验算',
    placeholder: `留空 = 与「${CHAT}」相同`,
    note: '「这个答案对不对」「帮我验算」「错在哪」这类提问专用。',
  },
  { slot: 'vision', label: `视觉识题（${SOLVING}）` },
  {
    slot: 'visionExtract',
    label: '视觉识题（仅内容提取）',
    placeholder: `留空 = 与上一档「${SOLVING}」相同`,
  },
  {
    slot: 'visionStem',
    label: '视觉识题（数学物理化学专用）',
    placeholder: `留空 = 与「${SOLVING}」相同`,
  },
]

export function ModelsPane({ shown }: PaneProps) {
  const stage = useDraft((draft) => draft.stage)
  const models = useDraft((draft) => draft.models)
  const ttsVoice = useDraft((draft) => draft.ttsVoice)
  // Locks the stage choice and the restore button while a restore runs, so that neither a second
  // restore nor a change of stage is started from here in the middle of it.
  const [pulling, setPulling] = useState(false)
  const [pulled, setPulled] = useState<PullResult>()

  const pull = async () => {
    setPulling(true)
    // The old result goes first, or it would stand there during the new restore as if it were its
    // outcome.
    setPulled(undefined)
    setPulled(await restoreStageModels())
    setPulling(false)
  }
  const choose = (next: typeof stage) => {
    // Choosing the stage that is set already must not start a switch.
    if (next === stage) return
    // A successful switch makes the last restore's list of changes outdated, so it is cleared.
    // After a failure the list stays, and the control still shows the old stage because its value
    // comes from the draft.
    switchStage(next).then(
      () => setPulled(undefined),
      (error: unknown) => showToast(`没能换学段：${plainMessage(error)}`),
    )
  }
  return (
    <>
      <Group
        title="大模型配置"
        hint="平常不用改：选好学段就行。这里决定每类功能用哪个模型，想省用量或换新模型时再来。"
      >
        <Line>
          <span>学段</span>
          <Segmented
            label="学段"
            choices={STAGES.map(({ key, label }) => ({
              value: key,
              label,
              'data-radio': key,
              disabled: pulling,
            }))}
            value={stage}
            onValue={choose}
            data-act="model-stage"
          />
          <Button data-act="models-sync" disabled={pulling} onClick={() => void pull()}>
            {pulling ? '更新中…' : '恢复模型默认配置'}
          </Button>
        </Line>
        {pulled && <Pulled {...pulled} />}
        <ModelDirectory shown={shown} />
        {ROWS.map(({ slot, label, placeholder, note }) => {
          // SLOTS gives the names of the fields that belong to a slot, not their values. For
          // llmFast the think field is thinkLlmFast, so ticking its box calls editModels({
          // thinkLlmFast: true }).
          const { think, effort, defaultEffort } = SLOTS[slot]
          // The effort can be changed only while deep thinking is on, but unticking the box writes
          // just the think field, so the chosen effort is there again when it is ticked anew. An
          // effort that was never chosen is passed on as undefined, with the slot's default beside
          // it.
          return (
            <div key={slot} className={styles.model}>
              <TextField
                label={label}
                hint={note}
                list={MODEL_OPTIONS}
                placeholder={placeholder}
                spellCheck={false}
                data-act={`set-model-${slot}`}
                value={models[slot] ?? ''}
                onValue={(id) => editModels({ [slot]: id })}
              />
              <Checkbox
                label="开启深度思考"
                checked={!!models[think]}
                onValue={(on) => editModels({ [think]: on })}
              />
              <EffortSelect
                value={models[effort]}
                fallback={defaultEffort}
                disabled={!models[think]}
                onValue={(value) => editModels({ [effort]: value })}
              />
            </div>
          )
        })}
        <Narrow>
          <TextField
            label="语音识别（豆包语音 2.0）"
            value={models.asr ?? ''}
            onValue={(asr) => editModels({ asr })}
          />
          <TextField
            label="语音合成（豆包语音 2.0）"
            value={models.tts ?? ''}
            onValue={(tts) => editModels({ tts })}
          />
        </Narrow>
      </Group>
      <Group title="语音合成音色">
        <Narrow>
          <TextField
            label="音色 ID"
            placeholder="留空 = 默认音色"
            value={ttsVoice ?? ''}
            onValue={(voice) => editDraft({ ttsVoice: voice })}
          />
        </Narrow>
      </Group>
    </>
  )
}

/**
 * The tone follows ok, so a failed restore is reported in the same place as a successful one.
 * Without a diff only the message is shown.
 */
const Pulled = ({ ok, message, diff }: PullResult) => (
  <div>
    <Note tone={ok ? 'right' : 'wrong'}>{message}</Note>
    {Object.entries(diff ?? {}).map(([field, change]) => (
      <div key={field}>
        <code>{field}</code>：{change.from} → {change.to}
      </div>
    ))}
  </div>
)
