const FENCE = '```'

/**
 * Reads a model's JSON reply, also one that is fenced, wrapped in words or has trailing commas; null when
 * nothing parses. Only an object is cut out of surrounding words, never a list.
 */
export function parseJsonLoose(raw: string | null | undefined): unknown {
  if (!raw) return null
  const text = unwrapFence(raw.trim())
  const whole = tryParse(text)
  if (whole) return whole.value

  const open = text.indexOf('{')
  const close = text.lastIndexOf('}')
  if (open < 0 || close < open) return null
  const object = text.slice(open, close + 1)
  const parsed = tryParse(object) ?? tryParse(object.replace(/,\s*([}\]])/g, '$1'))
  return parsed ? parsed.value : null
}

/** The body of a text that is one fenced block from end to end, else the text itself. */
function unwrapFence(text: string): string {
  if (text.length < 2 * FENCE.length || !text.startsWith(FENCE) || !text.endsWith(FENCE)) return text
  return text.slice(FENCE.length, -FENCE.length).replace(/^json/i, '').trim()
}

function tryParse(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) as unknown }
  } catch {
    return null
  }
}
