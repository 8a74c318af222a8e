/*
 * Gives the process its IPC surface. The functions it calls each belong to one area, such as jobs
 * or files, and that area keeps its handlers beside its own code. A new area therefore needs an
 * import and a call here before the last step, which deals with names that have been left without
 * a handler.
 */
import { registerAskChannels } from '../ask/channels'
import { registerBackupChannels } from '../backup/channels'
import { registerChatChannels } from '../chat/channels'
import { registerCoachChannels } from '../coach/channels'
import { registerConversationChannels } from '../conversations/channels'
import { registerFileChannels } from '../files/channels'
import { registerHomeworkChannels } from '../homework/channels'
import { registerImageChannels } from '../images/channels'
import { registerJobChannels } from '../jobs/channels'
import { registerLedgerChannels } from '../ledgers/channels'
import { registerOperationChannels } from '../operations/channels'
import { registerPromptChannels } from '../prompts/channels'
import { registerRegisterChannels } from '../register/channels'
import { registerSettingsChannels } from '../settings/channels'
import { registerStoreChannels } from '../store/channels'
import { registerUpdateChannels } from '../update/channels'
import { registerUserChannels } from '../users/channels'
import { registerVoiceChannels } from '../voice/channels'
import { registerKws } from '../voice/kws'
import { registerWindowChannels } from '../windows/channels'
import { refuseUnbound } from './handle'
import { registerPageLog } from './pageLog'

/** Binds every request channel, once, before the first window opens. */
export function registerIpc(): void {
  // Binds "log:render" with `listen`, a one-way message, so the page gets no answer to it.
  registerPageLog()
  registerOperationChannels()
  registerStoreChannels()
  registerConversationChannels()
  registerLedgerChannels()
  registerImageChannels()
  registerSettingsChannels()
  registerPromptChannels()
  registerJobChannels()
  registerHomeworkChannels()
  registerRegisterChannels()
  registerAskChannels()
  registerChatChannels()
  registerCoachChannels()
  registerVoiceChannels()
  registerKws()
  registerUserChannels()
  registerFileChannels()
  registerBackupChannels()
  registerUpdateChannels()
  registerWindowChannels()
  // Stays last, because a channel counts as bound once its register call above has run.
  refuseUnbound()
}
