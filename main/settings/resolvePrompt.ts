import { getSettings } from './store'
import { resolvePromptFrom } from '../prompts/override'
import { withSafety } from '../prompts/safety'

/** The text to send now. Read at every call, so that an edit in the settings reaches the next request. */
export function resolvePrompt(id: string): string {
  return withSafety(id, resolvePromptFrom(getSettings().prompts, id))
}
