import { inDataRoot } from '../base/dataRoot'
import { conversationPath, conversationsDir } from './days'
import { legacyPath } from './legacy'

/** Where the store keeps its files, for diagnostics. */
export const storePaths = () => ({
  conversation: conversationPath(),
  convDir: conversationsDir(),
  images: inDataRoot('images'),
  legacy: legacyPath(),
})
