import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppSettings, ModelSyncResult, SettingsPatch, Stage } from '../../common/records/settings'
import { applySettings } from '../window/settings'
import { fakeBridge } from '../bridge'
import { currentDraft, editDraft, editModels, openDraft } from './draft'
import { restoreStageModels, switchStage } from './stageModels'

// Stores as the main process does: the models of a save belong to its stage.
let main: AppSettings
let saves: SettingsPatch[]
let finishPull: (answer: Partial<ModelSyncResult>) => void
let close: () => void

const llmOf = (stage: Stage) => main.modelStages[stage].llm

beforeEach(() => {
  vi.useFakeTimers()
  saves = []
  const modelStages = { primary: { llm: 'p' }, junior: { llm: 'j' }, senior: { llm: 's' } }
  main = { stage: 'junior', models: modelStages.junior, modelStages } as unknown as AppSettings
  fakeBridge({
    getSettings: async () => main,
    saveSettings: async (patch) => {
      // A patch without a stage goes to the current one, so edits to the models land in the wrong
      // slots if the stage changes before they are saved.
      saves.push(patch)
      const stage = patch.stage ?? main.stage
      const models = { ...main.modelStages[stage], ...patch.models }
      main = { ...main, stage, models, modelStages: { ...main.modelStages, [stage]: models } }
      return main
    },
    // The promise stays open, and finishPull is only set once the pull has really asked. A test
    // must therefore let the steps before it run first.
    syncModelConfig: () => new Promise((resolve) => (finishPull = resolve as typeof finishPull)),
  })
  applySettings(main)
  close = openDraft()
})
// The timers are run out while the fake bridge is still in place, so that a save still waiting
// cannot reach into the next test.
afterEach(async () => {
  close()
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  fakeBridge(null)
})

it('writes what was edited under the old stage before it shows the new one', async () => {
  editModels({ llm: 'j2' })
  await switchStage('senior')
  expect([llmOf('junior'), currentDraft().models.llm]).toEqual(['j2', 's'])
  await vi.runAllTimersAsync()
  expect([main.stage, llmOf('junior'), llmOf('senior')]).toEqual(['senior', 'j2', 's'])
  // Choosing the stage that is already shown returns early. The two saves are the edit under
  // junior and the change to senior.
  await switchStage('senior')
  expect(saves).toHaveLength(2)
})

it('takes over the pulled models and keeps other edits that were made meanwhile', async () => {
  const pull = restoreStageModels()
  // Lets the pull get past its first save and pause the saving. Edits made before that point would
  // be written at once instead of being held back.
  await vi.advanceTimersByTimeAsync(0)
  editModels({ llm: 'typed' })
  editDraft({ nickname: '大满' })
  await vi.runAllTimersAsync()
  expect(saves).toEqual([])
  // Only the slots of the stage change here, while main.models keeps 'j', so the draft must take
  // its models from modelStages.
  main = { ...main, modelStages: { ...main.modelStages, junior: { ...main.models, llm: 'pulled' } } }
  finishPull({ ok: true, changed: true, diff: { llm: { from: 'j', to: 'pulled' } } })
  expect((await pull).message).toBe('已从云端更新为最新模型配置')
  await vi.runAllTimersAsync()
  // One save carries both: the nickname typed meanwhile survives, but the typed model gives way to
  // the pulled one.
  expect(saves).toMatchObject([{ nickname: '大满', models: { llm: 'pulled' } }])
})

it('saves what was edited during a pull that failed, even after the dialog has closed', async () => {
  const pull = restoreStageModels()
  await vi.advanceTimersByTimeAsync(0)
  editModels({ llm: 'typed' })
  // The pause is lifted in the finally block of the pull, whether or not the dialog is still open.
  // The clean-up after the test calls close a second time.
  close()
  finishPull({ ok: false })
  expect((await pull).message).toBe('更新失败，本地配置保持不变，可继续使用')
  await vi.runAllTimersAsync()
  expect(llmOf('junior')).toBe('typed')
})
