import { useSettings } from '../window/settings'

/** Without this key no homework can be read, explained or marked. False until the settings have come. */
export const useChatKeyMissing = (): boolean =>
  useSettings((settings) => settings !== undefined && !settings.llmApiKey?.trim())
