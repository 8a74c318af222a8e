import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import { isRecord } from '../../common/settings/normalize'
import { readJsonFile } from '../base/files'
import { namesOldModels } from './defaults'
import type { StoredSettings } from './file'

/** Version of the application whose packaged settings were applied last. */
const FACTORY_VER_KEY = '__factoryVer'

/** Values that fill a gap in the stored settings; the service keys come from development builds only. */
interface EnvFallback {
  arkApiKey?: string
  arkBaseUrl?: string
  voiceApiKey?: string
  homeworkBotId?: string
  homeworkApiKey?: string
  homeworkBaseUrl?: string
}

const ENV_NAMES: Record<string, keyof EnvFallback> = {
  ARK_API_KEY: 'arkApiKey',
  ARK_BASE_URL: 'arkBaseUrl',
  VOICE_API_KEY: 'voiceApiKey',
  HOMEWORK_BOT_ID: 'homeworkBotId',
  HOMEWORK_API_KEY: 'homeworkApiKey',
  HOMEWORK_BASE_URL: 'homeworkBaseUrl',
}

function readResource(name: string): Record<string, unknown> {
  const read = readJsonFile(path.join(process.resourcesPath, name))
  return read.state === 'ok' && isRecord(read.value) ? read.value : {}
}

export function loadEnvFallback(): EnvFallback {
  if (!app.isPackaged) return readEnvFile(path.join(app.getAppPath(), '.env'))
  const config = readResource('pack-config.json')
  const fallback: EnvFallback = {}
  for (const key of ['arkBaseUrl', 'homeworkBaseUrl'] as const) {
    const value = config[key]
    if (typeof value === 'string' && value) fallback[key] = value
  }
  return fallback
}

function readEnvFile(file: string): EnvFallback {
  const fallback: EnvFallback = {}
  let text = ''
  try {
    text = fs.readFileSync(file, 'utf8')
  } catch {
    return fallback
  }
  for (const line of text.split(/\r?\n/)) {
    const [, name, value] = /^\s*([A-Z_]+)\s*=\s*(.*\S)\s*$/.exec(line) ?? []
    const field = name && Object.hasOwn(ENV_NAMES, name) ? ENV_NAMES[name] : undefined
    if (field) fallback[field] = value
  }
  return fallback
}

/** The settings that belong to the installed version, without any service key. */
function loadPackedSettings(): StoredSettings {
  if (!app.isPackaged) return {}
  const { llmApiKey: _llm, voiceApiKey: _voice, homework, ...rest } = readResource('pack-settings.json')
  return isRecord(homework) ? { ...rest, homework: { ...homework, apiKey: '' } } : rest
}

/**
 * Lays the packaged settings over the stored ones, once per version; null when there is nothing to do. The
 * camera's device and the marking key belong to this machine and stay.
 */
export function applyFactoryRefresh(stored: StoredSettings): StoredSettings | null {
  const version = app.getVersion()
  if (stored[FACTORY_VER_KEY] === version) return null
  const packed = loadPackedSettings()
  if (Object.keys(packed).length === 0) return null
  // The packaged version number must not make the models and the voice of an old record look valid.
  const retired = namesOldModels(stored) ? { models: undefined, ttsVoice: undefined } : {}
  const refreshed: StoredSettings = { ...stored, ...retired, ...packed, [FACTORY_VER_KEY]: version }
  if (isRecord(packed.camera) && isRecord(stored.camera)) {
    refreshed.camera = { ...packed.camera, deviceId: stored.camera.deviceId ?? '' }
  }
  if (isRecord(packed.homework) && isRecord(stored.homework)) {
    refreshed.homework = { ...packed.homework, apiKey: stored.homework.apiKey ?? '' }
  }
  return refreshed
}
