import type { AppSettings } from '../../common/records/settings'
import { isRecord } from '../../common/settings/normalize'
import { logLine } from '../base/log'
import type { StoredSettings } from './file'
import {
  areSecretsOpening,
  cipherOf,
  DPAPI_PREFIX,
  isEncryptedSecret,
  openSecrets,
  protectSecrets,
} from './secureStore'

export type SecretName = 'llm' | 'voice' | 'homework'
type Secrets = Record<SecretName, string>

const NAMES: readonly SecretName[] = ['llm', 'voice', 'homework']
const MASK = '••••••'

/** The keys that the file holds, in plain text; never one that only a fallback supplies. */
let storedSecrets: Secrets = { llm: '', voice: '', homework: '' }
/** The same three fields as they stand in the file. */
let storedCiphers: Secrets = { llm: '', voice: '', homework: '' }

export function storedSecret(name: SecretName): string {
  return storedSecrets[name]
}

/** There is a key, which Windows is about to open. */
export const isKeyOpening = (name: SecretName): boolean =>
  areSecretsOpening() && !storedSecrets[name] && isEncryptedSecret(storedCiphers[name])

function fieldsOf(record: object): Secrets {
  const { llmApiKey, voiceApiKey, homework } = record as StoredSettings
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  return {
    llm: text(llmApiKey),
    voice: text(voiceApiKey),
    homework: text(isRecord(homework) ? homework.apiKey : ''),
  }
}

function withFields<T extends object>(record: T, fields: Secrets): T {
  const { homework } = record as StoredSettings
  return {
    ...record,
    llmApiKey: fields.llm,
    voiceApiKey: fields.voice,
    ...(isRecord(homework) && { homework: { ...homework, apiKey: fields.homework } }),
  }
}

const each = (make: (name: SecretName) => string): Secrets => ({
  llm: make('llm'),
  voice: make('voice'),
  homework: make('homework'),
})

let warned = false

/** The disk form of a key; one that isn't protected stays readable rather than being lost. */
function diskForm(key: string): string {
  const cipher = cipherOf(key)
  return cipher ? DPAPI_PREFIX + cipher : key
}

async function protect(fields: Secrets): Promise<void> {
  const keys = Object.values(fields).filter(Boolean)
  await protectSecrets(keys)
  if (warned || keys.every(cipherOf)) return
  logLine('settings', '密钥保护不可用：服务密钥暂以明文保存，仅本机当前用户可读')
  warned = true
}

/** Has Windows protect the new keys of a record, for their disk form. Whoever saves something else waits for none. */
export function protectKeys(record: object): Promise<void> {
  const keys = fieldsOf(record)
  return protect(each((name) => (keys[name] === storedSecrets[name] ? '' : keys[name])))
}

/** The same for plain keys that the file holds; answers whether one has another disk form now. */
export async function protectStoredKeys(): Promise<boolean> {
  const plain = each((name) => (isEncryptedSecret(storedCiphers[name]) ? '' : storedSecrets[name]))
  await protect(plain)
  return NAMES.some((name) => diskForm(plain[name]) !== plain[name])
}

/**
 * The record with its three keys in plain text. `rewrite` receives the record in disk form when a field had to
 * change: a plain key of an older version that is protected by now, or one that Windows refuses to open and is cleared.
 */
export function resolveStoredSecrets(
  stored: StoredSettings,
  rewrite: (record: StoredSettings) => void,
): StoredSettings {
  const fields = fieldsOf(stored)
  const protectedNames = NAMES.filter((name) => isEncryptedSecret(fields[name]))
  const opened = openSecrets(protectedNames.map((name) => fields[name].slice(DPAPI_PREFIX.length)))
  const results = new Map(protectedNames.map((name, i) => [name, opened[i]!]))

  storedSecrets = each((name) => {
    const result = results.get(name)
    return result ? (result.plain ?? '').trim() : fields[name]
  })
  storedCiphers = each((name) => {
    const result = results.get(name)
    if (result) return result.refused ? '' : fields[name]
    return diskForm(fields[name])
  })
  if (NAMES.some((name) => storedCiphers[name] !== fields[name])) rewrite(withFields(stored, storedCiphers))
  return withFields(stored, storedSecrets)
}

/** A record from outside, with this computer's keys, in disk form, where it has none that can be opened here. */
export function keepOwnKeys(record: StoredSettings): StoredSettings {
  const fields = fieldsOf(record)
  const locked = NAMES.filter((name) => isEncryptedSecret(fields[name]))
  const opened = openSecrets(locked.map((name) => fields[name].slice(DPAPI_PREFIX.length)))
  const shut = locked.filter((_, i) => !opened[i]!.plain)
  return withFields(
    record,
    each((name) => (shut.includes(name) && storedCiphers[name]) || fields[name] || storedCiphers[name]),
  )
}

/** The record with its keys in disk form; a key that did not change keeps its protected text. */
export function toDiskSettings<T extends object>(settings: T): T {
  const keys = fieldsOf(settings)
  return withFields(
    settings,
    each((name) => {
      const [key, onDisk] = [keys[name], storedCiphers[name]]
      // Also an empty key over a protected text that could not be read in this run: it may open next time.
      if (isEncryptedSecret(onDisk) && key === storedSecrets[name]) return onDisk
      return diskForm(key)
    }),
  )
}

/** Shows which key is stored without showing the key. */
function maskSecret(plain: string | null | undefined): string {
  if (!plain) return ''
  return plain.length > 4 ? MASK + plain.slice(-4) : MASK
}

/** The record as the page may see it. */
export function maskSettingsForRenderer(settings: AppSettings): AppSettings {
  return withFields(
    settings,
    each((name) => (isKeyOpening(name) ? MASK : maskSecret(storedSecrets[name]))),
  )
}

/** What a key field sent by the page stands for: nobody can type the bullet of a mask. */
export function resolveSubmittedSecret(submitted: unknown, current: string): string {
  return typeof submitted !== 'string' || submitted === '' || submitted.includes('•') ? current : submitted
}
