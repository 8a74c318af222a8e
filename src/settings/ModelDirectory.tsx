/*
 * Offers model ids as a datalist that other fields refer to by MODEL_OPTIONS. The directory is
 * read once when the pane is first shown, and again at a press of the button. Until an answer with
 * models is there, the ids in the draft stand in for it.
 */
import { BUTTONS } from '../../common/names'
import { useEffect, useRef, useState } from 'react'
import type { ModelChoice, ModelListResult, ModelSlots } from '../../common/records/settings'
import { causeOf } from '../window/serviceFailures'
import { bridge, canUse, plainMessage } from '../bridge'
import { Button } from '../ui/controls/Button'
import { saveDraftNow, useDraft } from './draft'
import { Line } from './Group'

/** The id of the suggestions, for the fields that take a model's id. */
export const MODEL_OPTIONS = 'ark-model-options'

const missing = (error: string): ModelListResult => ({ ok: false, models: [], error })

/**
 * Failures come back as an answer with ok false, so the caller needs no catch. listModels is given
 * no key, hence the save before it when the button is pressed.
 */
async function readDirectory(saveFirst: boolean): Promise<ModelListResult> {
  try {
    if (saveFirst) await saveDraftNow()
    if (!canUse('listModels')) return missing('当前版本读不到模型目录，直接手填即可')
    return await bridge.listModels()
  } catch (error) {
    // The message goes into a single line beside the button, so it is cut to 120 characters.
    return missing(`读取失败：${plainMessage(error).slice(0, 120)}`)
  }
}

/**
 * The order of the cases matters: a network failure gets its own sentence before the raw error is
 * shown. With 12 models, 3 hidden and a cached answer the line names 12, adds the 3 in brackets
 * and ends with the note on the cache.
 */
function directoryLine(answer: ModelListResult | undefined): string {
  if (!answer) return `点「${BUTTONS.readModels}」可载入方舟的模型目录（不填也能手动输入 ID）`
  if (!answer.ok) {
    if (causeOf(answer.error) === 'network') return '网络没有连上，暂时读不到模型目录，可手动填写'
    return answer.error || '读不到模型目录，可手动填写'
  }
  const { models, hidden, cached } = answer
  if (models.length === 0) {
    return '已读取 0 个可调用模型（这把 Key 名下暂无可用模型）——下拉里已列出当前在用的模型，也可直接手动输入 ID'
  }
  const others = hidden > 0 ? `（另有 ${hidden} 个未开通的没列出）` : ''
  return `已读取 ${models.length} 个可调用模型${others}${cached ? ' · 10 分钟内缓存' : ''}`
}

const SUGGESTED = [
  'llm',
  'llmFast',
  'llmDeep',
  'vision',
  'visionExtract',
  'visionStem',
  'llmJudge',
  'asr',
  'tts',
] as const

/**
 * Slots often share a model, and the id is the key of its option, so duplicates go after trimming:
 * 'a', ' a ' and a blank slot leave just 'a'. The first slot in SUGGESTED sets its place.
 */
const inUse = (models: ModelSlots): ModelChoice[] => {
  const ids = SUGGESTED.map((slot) => String(models[slot] ?? '').trim()).filter(Boolean)
  return [...new Set(ids)].map((id) => ({ id, name: '' }))
}

/** Which models can be called, as suggestions for the fields; any other id can still be typed. */
export function ModelDirectory({ shown }: { shown: boolean }) {
  const models = useDraft((draft) => draft.models)
  const [answer, setAnswer] = useState<ModelListResult>()
  const [loading, setLoading] = useState(false)
  const read = useRef(false)
  const load = async (saveFirst: boolean) => {
    // Set before the wait, so that leaving the pane and coming back starts no second read. It
    // stays set after a failure; then only the button tries again.
    read.current = true
    setLoading(true)
    setAnswer(await readDirectory(saveFirst))
    setLoading(false)
  }
  useEffect(() => {
    if (shown && !read.current) void load(false)
  }, [shown])
  const choices = answer?.ok && answer.models.length > 0 ? answer.models : inUse(models)
  return (
    <Line>
      <span data-act="model-dir-hint">{loading ? '正在从火山方舟读取模型目录…' : directoryLine(answer)}</span>
      <Button
        look="plain"
        size="s"
        data-act="models-refresh"
        disabled={loading}
        onClick={() => void load(true)}
      >
        {loading ? '读取中…' : BUTTONS.readModels}
      </Button>
      <datalist id={MODEL_OPTIONS}>
        {choices.map(({ id, name }) => (
          <option key={id} value={id} label={name || id} />
        ))}
      </datalist>
    </Line>
  )
}
