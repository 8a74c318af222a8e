import { PROMPT_DEFAULTS, type PromptId } from './catalog'

/** The text to send: the user's override, unless it is blank, else the default. */
export function resolvePromptFrom(
  overrides: Record<string, unknown> | null | undefined,
  id: PromptId,
): string {
  const override = overrides && Object.hasOwn(overrides, id) ? overrides[id] : undefined
  return typeof override === 'string' && override.trim() ? override : (PROMPT_DEFAULTS.get(id) ?? '')
}
