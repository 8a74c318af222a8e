/** The models of a school stage: changing the stage, and taking over what the maker recommends for it. */
import type { ModelSlots, ModelSyncResult, Stage } from '../../common/records/settings'
import { applySettings } from '../window/settings'
import { bridge, plainMessage } from '../bridge'
import { currentDraft, editDraft, pauseSaving, saveDraftNow, saveUnsaved } from './draft'

export async function switchStage(stage: Stage): Promise<void> {
  if (!stage || stage === currentDraft().stage) return
  // Still under the old stage, whose slots the edits so far belong to.
  const saved = await saveDraftNow()
  editDraft({ stage, models: { ...(saved.modelStages?.[stage] ?? saved.models) } })
}

export type PullResult = { ok: boolean; message: string; diff: ModelSyncResult['diff'] }

export async function restoreStageModels(): Promise<PullResult> {
  let resume = () => {}
  try {
    // Edits from before the pull must not wait behind it: the stage itself may be one.
    await saveUnsaved()
    resume = pauseSaving()
    const stage = currentDraft().stage || 'junior'
    const answer = await bridge.syncModelConfig(stage)
    if (!answer?.ok) {
      const message = answer?.error || '更新失败，本地配置保持不变，可继续使用'
      return { ok: false, message, diff: undefined }
    }
    const settings = await bridge.getSettings()
    applySettings(settings)
    const models: ModelSlots = { ...(settings.modelStages?.[stage] ?? settings.models) }
    editDraft({ stage: settings.stage || stage, models, modelsFromCloud: settings.modelsFromCloud })
    return answer.changed
      ? { ok: true, message: '已从云端更新为最新模型配置', diff: answer.diff }
      : { ok: true, message: '已是最新，无需更新', diff: undefined }
  } catch (error) {
    const message = `更新失败：${plainMessage(error)}（本地配置保持不变）`
    return { ok: false, message, diff: undefined }
  } finally {
    resume()
  }
}
