import { migrateTypeFeatureKeys, normalizeTypeDict } from '../../common/assignment/types'
import type { AppSettings, ModelSlots, SettingsPatch } from '../../common/records/settings'
import {
  eachStage,
  isRecord,
  isValidModelStages,
  normalizeCamera,
  normalizeStage,
} from '../../common/settings/normalize'
import { inLine } from '../base/inLine'
import type { JsonRead } from '../base/files'
import { errorText, logLine } from '../base/log'
import { EACH, membersTo, type MembersOf } from '../base/shape'
import { applyAutostart } from './autostart'
import { DEFAULT_SETTINGS, namesOldModels, PROVIDER_VERSION } from './defaults'
import { changeSettingsFile, readSettingsFile, writeSettingsFile, type StoredSettings } from './file'
import { applyFactoryRefresh, loadEnvFallback } from './packaged'
import {
  protectKeys,
  resolveStoredSecrets,
  resolveSubmittedSecret,
  storedSecret,
  toDiskSettings,
} from './secrets'

/** The effective record; every reader gets this one object and only reads it. */
let cached: AppSettings | null = null

/** Drops the record in memory. Whoever replaces settings.json by other means calls this at once. */
export function invalidateSettingsCache(): void {
  cached = null
}

/**
 * The effective settings. Whatever is wrong with the file, a usable record comes back; only while another program holds
 * the file there is none, and `FileBusy` is raised. The start waits for it.
 */
export function getSettings(): AppSettings {
  return cached ?? (cached = build(readSettingsFile()))
}

/** Reads the record anew when every earlier change is stored. */
export const rereadSettings = (): Promise<AppSettings> =>
  inLine('settings', () => (cached = build(readSettingsFile())))

function build(read: JsonRead): AppSettings {
  const rewrite = (record: StoredSettings) => {
    try {
      writeSettingsFile(record)
    } catch (error) {
      // The record in memory carries the change, and the next build tries again.
      logLine('settings', `设置文件暂时写不进去：${errorText(error)}`)
    }
  }

  let stored: StoredSettings = read.state === 'ok' && isRecord(read.value) ? read.value : {}
  // The first two steps come before any key is read, so that they write the keys back as they stood.
  for (const step of [cleanTypes, applyFactoryRefresh]) {
    const changed = step(stored)
    if (!changed) continue
    stored = changed
    rewrite(stored)
  }
  return assemble(resolveStoredSecrets(stored, rewrite))
}

/** The record with its type dictionary, and what is keyed by type, on fixed ids; null when it already is. */
function cleanTypes(record: StoredSettings): StoredSettings | null {
  const { assignTypes, typeFeatures } = record
  if (!Array.isArray(assignTypes) || assignTypes.length === 0) return null
  const types = normalizeTypeDict(assignTypes)
  const moved = migrateTypeFeatureKeys(isRecord(typeFeatures) ? typeFeatures : null, types.mapping)
  if (!types.changed && !moved.changed) return null
  return { ...record, assignTypes: types.list, ...(moved.changed && { typeFeatures: moved.features }) }
}

/** The first value that is a text and not blank, trimmed. */
function firstText(...values: unknown[]): string {
  for (const value of values) if (typeof value === 'string' && value.trim()) return value.trim()
  return ''
}

/** Of what comes from the file as it is. */
const SHAPE = {
  autostart: 'flag',
  assignTypes: [{ id: 'text', label: 'text', code: 'text' }],
  typeFeatures: {
    [EACH]: {
      tabs: ['text'],
      companion: ['text'],
      knowledge: ['text'],
      lesson: ['text'],
      doneQuiz: 'flag',
      doneSummary: 'flag',
      uploads: ['text'],
      sendParent: 'flag',
    },
  },
  subjects: ['text'],
  reportPresets: [{ id: 'text', label: 'text', question: 'text', days: 'number', group: 'text' }],
  reward: { costStars: 'number', prizes: ['text'] },
  prompts: { [EACH]: 'text' },
} as const satisfies Partial<MembersOf<AppSettings>>

/** Lays the stored values, keys in plain text, over the defaults and fills the gaps. */
function assemble(stored: StoredSettings): AppSettings {
  membersTo(stored, SHAPE)
  const fallback = loadEnvFallback()
  const outdated = namesOldModels(stored)
  const slots = (own: unknown): ModelSlots => ({ ...DEFAULT_SETTINGS.models, ...(isRecord(own) && own) })
  const { modelStages: storedStages } = stored
  const modelStages = isValidModelStages(storedStages)
    ? eachStage((stage) => slots(storedStages[stage]))
    : eachStage(() => slots(outdated ? null : stored.models))
  const stage = normalizeStage(stored.stage) ?? 'junior'
  const homework = isRecord(stored.homework) ? stored.homework : {}
  const homeworkBaseUrl = firstText(homework.baseUrl, fallback.homeworkBaseUrl)
  return {
    ...DEFAULT_SETTINGS,
    ...stored,
    stage,
    modelStages,
    models: modelStages[stage],
    baseUrl: '',
    apiKey: '',
    llmBaseUrl: firstText(stored.llmBaseUrl, fallback.arkBaseUrl, DEFAULT_SETTINGS.llmBaseUrl),
    llmApiKey: firstText(stored.llmApiKey, fallback.arkApiKey),
    voiceApiKey: firstText(stored.voiceApiKey, fallback.voiceApiKey),
    providerV: PROVIDER_VERSION,
    nickname: firstText(stored.nickname),
    ttsVoice: outdated ? '' : String(stored.ttsVoice ?? ''),
    prompts: { ...((stored.prompts ?? DEFAULT_SETTINGS.prompts) as AppSettings['prompts']) },
    camera: normalizeCamera(stored.camera),
    homework: {
      botId: firstText(homework.botId, fallback.homeworkBotId),
      apiKey: firstText(homework.apiKey, fallback.homeworkApiKey),
      ...(homeworkBaseUrl && { baseUrl: homeworkBaseUrl }),
    },
  }
}

/** Lays a patch over the settings, writes them and answers the new effective record. One save follows another. */
export async function saveSettings(changes: SettingsPatch): Promise<AppSettings> {
  const current = getSettings()
  const patch = Object.fromEntries(
    Object.entries(changes).filter(([, value]) => value !== undefined),
  ) as SettingsPatch

  const stage = patch.stage ?? current.stage
  const modelStages = isValidModelStages(patch.modelStages)
    ? { ...patch.modelStages }
    : { ...current.modelStages, [stage]: { ...current.modelStages[stage], ...patch.models } }
  const merged = {
    ...current,
    ...patch,
    stage,
    modelStages,
    models: { ...modelStages[stage] },
    // Replaced whole, since a default comes back by removing its id.
    prompts: { ...(patch.prompts === undefined ? current.prompts : patch.prompts) },
    llmApiKey: resolveSubmittedSecret(patch.llmApiKey, storedSecret('llm')),
    voiceApiKey: resolveSubmittedSecret(patch.voiceApiKey, storedSecret('voice')),
  }
  if (merged.homework) {
    const apiKey = resolveSubmittedSecret(patch.homework?.apiKey, storedSecret('homework'))
    merged.homework = { ...merged.homework, apiKey }
  }
  await protectKeys(merged)
  const record = toDiskSettings(cleanTypes(merged) ?? merged)
  await changeSettingsFile(record)

  // Built from what was just written, as it would read: a virus scanner may hold the new file right now.
  const saved = (cached = build({ state: 'ok', value: JSON.parse(JSON.stringify(record)) as unknown }))
  applyAutostart(saved.autostart)
  return saved
}

type Change = SettingsPatch | ((current: AppSettings) => SettingsPatch)

/** The same when every earlier change is stored; what rests on the present settings is made from them only then. */
export const changeSettings = (change: Change): Promise<AppSettings> =>
  inLine('settings', () => saveSettings(typeof change === 'function' ? change(getSettings()) : change))

/** The patch of a page with its masked or emptied key fields replaced by the stored keys. */
export function resolveMaskedSecrets(patch: SettingsPatch): SettingsPatch {
  getSettings()
  const resolved = { ...patch }
  if ('llmApiKey' in patch) resolved.llmApiKey = resolveSubmittedSecret(patch.llmApiKey, storedSecret('llm'))
  if ('voiceApiKey' in patch) {
    resolved.voiceApiKey = resolveSubmittedSecret(patch.voiceApiKey, storedSecret('voice'))
  }
  if (patch.homework && 'apiKey' in patch.homework) {
    const apiKey = resolveSubmittedSecret(patch.homework.apiKey, storedSecret('homework'))
    resolved.homework = { ...patch.homework, apiKey }
  }
  return resolved
}
