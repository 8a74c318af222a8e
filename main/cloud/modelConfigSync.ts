/*
 * Fetches the recommended slots of one stage and merges them into the stored settings. A reply has
 * to report success and name the requested stage before `pickAllowed` filters its values;
 * `diffModels` then tells what the merge changes. The merge happens inside the settings update,
 * and a stamp with stage, version and time is saved even when no slot differs. Failures come back
 * as a result with a sentence for the user, and the slots stay as they were.
 */
import type { ModelSlots, ModelSyncResult, Stage } from '../../common/records/settings'
import { eachStage, isRecord, normalizeStage } from '../../common/settings/normalize'
import { EFFORTS } from '../../common/settings/slots'
import { isChinese } from '../../common/text/chinese'
import { errorText } from '../base/log'
import { changeSettings } from '../settings/store'
import { CLOUD_API_BASE, req } from './cloudApi'

const MODEL_CONFIG_PATH = '/modelconfig'

/**
 * Names of models: a string of any content is accepted, an empty one too.
 */
const IDS = [
  'llm',
  'llmDeep',
  'llmFast',
  'vision',
  'visionExtract',
  'visionStem',
  'asr',
  'tts',
  'llmJudge',
] as const
const SWITCHES = [
  'thinkLlm',
  'thinkLlmFast',
  'thinkLlmDeep',
  'thinkVision',
  'thinkVisionExtract',
  'thinkVisionStem',
  'thinkLlmJudge',
] as const
const EFFORT_KEYS = [
  'effortLlm',
  'effortLlmFast',
  'effortLlmDeep',
  'effortLlmJudge',
  'effortVision',
  'effortVisionExtract',
  'effortVisionStem',
] as const

/** Nothing but these can be set from outside: never a key, an address or a prompt. */
const ALLOWED: readonly (keyof ModelSlots)[] = [...IDS, ...SWITCHES, ...EFFORT_KEYS]

/** The usable values of a reply, each in the type that its slot stores. */
function pickAllowed(source: unknown): Partial<ModelSlots> {
  // A reply without usable models picks nothing, so the merge keeps each slot as it is.
  const incoming = isRecord(source) ? source : {}
  const picked: Record<string, unknown> = {}
  for (const key of IDS) if (typeof incoming[key] === 'string') picked[key] = incoming[key]
  for (const key of SWITCHES) {
    const value = incoming[key]
    if (typeof value === 'boolean') picked[key] = value
    // The text is compared, not converted: as a truthy string "false" would switch thinking on.
    if (value === 'true' || value === 'false') picked[key] = value === 'true'
  }
  for (const key of EFFORT_KEYS) {
    // An unknown effort is dropped, and the slot keeps the one it has.
    if (EFFORTS.some((effort) => effort === incoming[key])) picked[key] = incoming[key]
  }
  return picked
}

function diffModels(current: ModelSlots, merged: ModelSlots): NonNullable<ModelSyncResult['diff']> {
  const diff: NonNullable<ModelSyncResult['diff']> = {}
  for (const key of ALLOWED) {
    // Compared as text, so a missing value equals an empty one, and a switch appears in the diff
    // as "true" or "false".
    const [from, to] = [String(current[key] ?? ''), String(merged[key] ?? '')]
    if (from !== to) diff[key] = { from, to }
  }
  return diff
}

/**
 * Tested on Chinese texts as well: "服务端返回了非 JSON（HTTP 502）" is Chinese but matches, and so becomes
 * the general sentence.
 */
const TECHNICAL =
  /pgrest|DATABASE_PGRST|PGRST|fetch failed|ECONNREFUSED|ENOTFOUND|aborted|timeout|<html|HTTP \d{3}|非 JSON/i

/** Explanations meant for people pass unchanged, technical ones become one sentence. */
function friendlyError(raw: unknown): string {
  const text = typeof raw === 'string' ? raw.trim() : ''
  if (!text) return '服务端未返回模型配置'
  if (isChinese(text) && !TECHNICAL.test(text)) return text
  console.error('[modelConfigSync] 云端不可用：', text)
  return '云端暂时取不到模型配置，本地配置保持不变，可继续使用'
}

/** Pulls the recommended models of one stage and lays them over that stage's slots. Never fails. */
export async function syncModelConfig(stage: Stage): Promise<ModelSyncResult> {
  const refuse = (error: string): ModelSyncResult => ({ ok: false, changed: false, stage, error })
  if (!CLOUD_API_BASE) return refuse('未配置模型配置服务地址')
  // The stage arrives over a channel, where its type is not enforced at run time.
  if (!normalizeStage(stage)) return refuse('没有这个学段，本地配置保持不变')
  try {
    const answer = await req(`${MODEL_CONFIG_PATH}?stage=${encodeURIComponent(stage)}`)
    const reply = isRecord(answer) ? answer : {}
    if (reply.ok !== true) return refuse(friendlyError(reply.error))
    // Otherwise the models of one stage would be laid over the slots of another.
    if (reply.stage !== stage) {
      return refuse(`服务端返回的学段(${String(reply.stage ?? '')})与请求(${stage})不一致，已忽略`)
    }

    // The stamp holds numbers, so a version such as "8" is stored as 0; the result still returns
    // it as received.
    const version = typeof reply.version === 'number' ? reply.version : 0
    let diff: NonNullable<ModelSyncResult['diff']> = {}
    // From what is stored by now: the user may have edited the slots while the request was under way.
    await changeSettings(({ modelStages, modelsFromCloud }) => {
      // Picked values come last and win; slots that the reply leaves out keep what is stored.
      const merged = { ...modelStages[stage], ...pickAllowed(reply.models) }
      diff = diffModels(modelStages[stage], merged)
      // Versions applied to other stages are carried along.
      const applied = { ...modelsFromCloud?.applied, [stage]: version }
      return {
        modelStages: eachStage((key) => (key === stage ? merged : modelStages[key])),
        modelsFromCloud: { stage, applied, at: Date.now() },
      }
    })
    // `diff` was filled by the update above, which has to be awaited before this line.
    const changed = Object.keys(diff).length > 0
    return { ok: true, changed, stage, version: reply.version, ...(changed && { diff }) }
  } catch (error) {
    return refuse(friendlyError(errorText(error)))
  }
}
