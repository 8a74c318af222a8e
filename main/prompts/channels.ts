import { handle } from '../ipc/handle'
import { PROMPT_DEFS } from './catalog'

export function registerPromptChannels(): void {
  handle('prompts:catalog', () => [...PROMPT_DEFS])
}
