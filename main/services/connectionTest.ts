/*
 * Tries the speech service and the chat service with real calls and turns each check into a line
 * with a mark and a message. The two halves run side by side; within a half the calls follow one
 * another and share a limiter, so once one goes unanswered the rest fail at once. Speech feeds the
 * sound it has just synthesised to recognition. Chat compares the catalogue with the models in
 * use, then sends a short text and a small picture. The checks catch the errors of their own
 * calls, so the later ones still report.
 */
import type {
  AppSettings,
  ConnectionTestItem,
  ConnectionTestResult,
  ThinkSlot,
} from '../../common/records/settings'
import { resolveSlot, thinkEffortOf, thinkSwitchOf } from '../../common/settings/slots'
import { errorText } from '../base/log'
import { answerLimit } from './answerLimit'
import { whyNoKey } from './chatKey'
import { createLLMClient, type ChatOptions, type SiliconFlowClient } from './llmClient'
import { PHRASE, SILENCE_WAV, TINY_PNG_DATA_URL } from './samples'
import { hasVoiceKey, voiceCallOpts, type VoiceCallOpts } from './voiceKey'

/** The two speech calls of the test; whoever asks for the test hands them in. */
export interface SpeechServices {
  /**
   * An implementation must end its call when the signal in the options fires: the limiter awaits
   * the call itself and has no other way to stop it.
   */
  synthesize(text: string, opts: VoiceCallOpts): Promise<Uint8Array>
  transcribe(wav: Uint8Array, opts: VoiceCallOpts): Promise<string>
}

/**
 * The chat checks must be handed the same one; with a limiter each, every check would sit out the
 * full time again.
 */
type Within = ReturnType<typeof answerLimit>

type Outcome = Omit<ConnectionTestItem, 'name'>

const pass = (message: string): Outcome => ({ ok: true, message })
const fail = (message: string): Outcome => ({ ok: false, message })

/** Checks both service keys with real calls; every failure becomes a line. */
export async function testConnection(
  settings: AppSettings,
  speech: SpeechServices,
): Promise<ConnectionTestResult> {
  // A service that doesn't answer holds up its own lines only.
  const items = (await Promise.all([testSpeech(settings, limited(speech)), testChat(settings)])).flat()
  // One failed line is enough, even a slot whose model is missing from the catalogue while the
  // real calls work.
  return { ok: items.every((item) => item.ok), items }
}

/**
 * Both functions are taken out of their object and called without it, so they can't rely on
 * "this".
 */
function limited({ synthesize, transcribe }: SpeechServices): SpeechServices {
  const within = answerLimit()
  return {
    synthesize: (text, opts) => within((signal) => synthesize(text, { ...opts, signal })),
    transcribe: (wav, opts) => within((signal) => transcribe(wav, { ...opts, signal })),
  }
}

async function testChat(settings: AppSettings): Promise<ConnectionTestItem[]> {
  const client = createLLMClient(settings)
  const within = answerLimit()
  return [
    ...(await testCatalogue(settings, client, within)),
    { name: '对话实测（方舟）', ...(await testText(settings, client, within)) },
    { name: '视觉识图实测（方舟）', ...(await testVision(settings, client, within)) },
  ]
}

async function testSpeech(settings: AppSettings, speech: SpeechServices): Promise<ConnectionTestItem[]> {
  // Recognition is listed first although synthesis has to run before it.
  const items = (asr: Outcome, tts: Outcome) => [
    { name: '语音识别实测（豆包语音 2.0）', ...asr },
    { name: '语音合成实测（豆包语音 2.0）', ...tts },
  ]
  if (!hasVoiceKey(settings)) {
    // With the chat key the speech service would refuse after a long wait.
    const missing = '未配置「语音 API Key」——方舟那把 Key 在语音端点上必 401，需另签一把（见设置页说明）'
    const failed = fail(whyNoKey('voice', missing))
    return items(failed, failed)
  }
  const synthesize = () => speech.synthesize(PHRASE, voiceCallOpts(settings, settings.models.tts))
  // Rounded to whole KB: 3000 bytes give 3KB, fewer than 512 give 0KB.
  const size = (audio: Uint8Array) => `${Math.round(audio.length / 1024)}KB 音频`

  // The error is dropped here on purpose of the order: an empty sound sends recognition to the
  // silent sample, and the second try below supplies the message.
  const audio = await synthesize().catch(() => new Uint8Array())
  const asr = await testRecognition(settings, speech, audio)
  if (audio.length > 0) {
    const voice = settings.ttsVoice.trim()
    return items(asr, pass(size(audio) + (voice ? `　音色 ${voice}` : '（默认音色）')))
  }
  // If the first try ran out of time, this one fails at once with the same message. A call that
  // succeeds without any sound still counts as failed.
  const tts = await synthesize().then(
    (second) => ({ ok: second.length > 0, message: size(second) }),
    (error: unknown) => fail(errorText(error).slice(0, 200)),
  )
  return items(asr, tts)
}

/**
 * Recognises the sentence that was just synthesised: silence gives an empty text, and so does a client that
 * loses the result. Silence only proves the line when there is no synthesis.
 */
async function testRecognition(
  settings: AppSettings,
  speech: SpeechServices,
  audio: Uint8Array,
): Promise<Outcome> {
  const real = audio.length > 0
  try {
    const opts = voiceCallOpts(settings, settings.models.asr)
    const text = (await speech.transcribe(real ? audio : SILENCE_WAV, opts)).trim()
    // The text is not looked at: that the call came back is all that silence can show.
    if (!real) return pass('通道正常（合成不可用，退回静音样本——只验连通、未验识别）')
    // Punctuation is left out of the count, as a recogniser may set it differently.
    const spoken = [...PHRASE.replace(/[，。？！、,.]/g, '')]
    const heard = spoken.filter((character) => text.includes(character)).length
    // Of a sentence with ten characters eight must turn up, in whatever order; seven fail.
    return heard >= spoken.length * 0.8
      ? pass(`说「${PHRASE}」→ 识别回「${text}」`)
      : fail(`说「${PHRASE}」却只识别出「${text || '空'}」——服务端能识别时不该这样，检查响应解析`)
  } catch (error) {
    return fail(errorText(error).slice(0, 200))
  }
}

async function testCatalogue(
  settings: AppSettings,
  client: SiliconFlowClient,
  within: Within,
): Promise<ConnectionTestItem[]> {
  const name = '对话 Key（火山方舟）'
  try {
    const ids = await within((signal) => client.listModels(signal))
    const items = [{ name, ...pass(`平台目录模型 ${ids.length} 个`) }]
    // Compared with an empty catalogue, each slot would be reported as misspelt.
    if (ids.length === 0) return items
    return [
      ...items,
      ...slotsInUse(settings).map(([label, id]) => ({
        name: `对话 · ${label}（${id}）`,
        ...(ids.includes(id)
          ? pass('在平台目录中（不代表已开通，最终以实测为准）')
          : fail('平台目录中未找到——ID 可能拼错了')),
      })),
    ]
  } catch (error) {
    // The slots get no lines here, as there is nothing to compare them with; the text and picture
    // calls still follow.
    return [
      { name, ...fail(`${errorText(error)}（若 401：检查 Key 是否有效；方舟 Key 在「API Key 管理」创建）`) },
    ]
  }
}

/** The slots worth a line, each with the model that really serves it. */
function slotsInUse({ models }: AppSettings): [label: string, id: string][] {
  const rows: [ThinkSlot, string][] = [
    ['llm', '文本对话'],
    ['llmJudge', '判题/验算'],
    ['llmDeep', '深度推理'],
    ['vision', '视觉识题（内容识别+推理解析）'],
    ['visionExtract', '视觉识题（仅内容提取）'],
  ]
  // A slot left blank is served by another one, so both the slot and the model have to be taken
  // from here, not from the settings.
  const served = (slot: ThinkSlot) => resolveSlot(models, slot)
  return rows
    .filter(([slot]) => {
      // These two may be left blank, which says nothing new.
      if (slot === 'llmJudge') return served(slot).slot === slot
      // With the same model in both vision slots, a second line would only repeat the first.
      if (slot === 'visionExtract')
        return served(slot).slot === slot && served(slot).model !== served('vision').model
      return true
    })
    .map(([slot, label]) => [label, served(slot).model])
}

/** Thinking can use up a small budget before the first word, which would report a good model as failed. */
function testThink({ models }: AppSettings, wanted: 'llm' | 'vision'): ChatOptions {
  // Switch and effort belong to the slot that serves, not to the one asked for: where llmDeep
  // serves for a blank llm, its own switch decides.
  const { slot, model } = resolveSlot(models, wanted)
  return thinkSwitchOf(models, slot)
    ? { model, maxTokens: 512, thinking: { type: 'enabled' }, reasoningEffort: thinkEffortOf(models, slot) }
    : { model, maxTokens: 64, thinking: { type: 'disabled' } }
}

async function testText(settings: AppSettings, client: SiliconFlowClient, within: Within): Promise<Outcome> {
  try {
    const messages = [{ role: 'user' as const, content: '只回复：OK' }]
    const options = { ...testThink(settings, 'llm'), silent: true }
    const reply = await within((signal) => client.chat(messages, { ...options, signal }))
    // The reply isn't judged; an empty one passes too and is shown as such.
    return pass(`模型回复：${reply.slice(0, 20) || '(空)'}`)
  } catch (error) {
    const message = errorText(error)
    // The later conditions overwrite the earlier ones, so a model that isn't opened wins over a
    // 401, and this hint stays for the rest.
    let hint = '若提示余额/欠费，请到方舟控制台充值'
    if (message.includes('401')) hint = 'Key 无效'
    if (/ModelNotOpen/i.test(message)) {
      hint = '模型未开通：请到火山方舟控制台「开通管理」开通该模型（目录里有 ≠ 已开通）'
    }
    // The message is cut before the hint is added, so a long error can't push the hint out.
    return fail(`${message.slice(0, 160)}（${hint}）`)
  }
}

async function testVision(
  settings: AppSettings,
  client: SiliconFlowClient,
  within: Within,
): Promise<Outcome> {
  try {
    const options = { ...testThink(settings, 'vision'), silent: true }
    await within((signal) =>
      client.chatWithImage('这张图片里有什么？一句话回答。', TINY_PNG_DATA_URL, { ...options, signal }),
    )
    // What the model says about the picture is ignored; a call that returns is enough.
    return pass('图片通道正常')
  } catch (error) {
    return fail(errorText(error))
  }
}
