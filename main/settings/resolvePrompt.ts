import { getSettings } from './store'
import type { PromptId } from '../prompts/catalog'
import { resolvePromptFrom } from '../prompts/override'
import { withSafety } from '../prompts/safety'
import { GEOGEBRA_HINT } from '../prompts/texts/fragments'

/** The build puts its own values here. Without the program that draws, commands for it would only stand in the way. */
const canDraw = (): boolean =>
  !!process.env.VITE_GEOGEBRA_SCRIPT_URL && !!process.env.VITE_GEOGEBRA_SCRIPT_DIGEST

/** The text to send now. Read at every call, so that an edit in the settings reaches the next request. */
export function resolvePrompt(id: PromptId): string {
  const text = resolvePromptFrom(getSettings().prompts, id)
  return withSafety(id, canDraw() ? text : text.replaceAll(GEOGEBRA_HINT, ''))
}
