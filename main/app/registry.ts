/*
 * Calls the register function of each feature area, one after the other, and closes with a check
 * on the bindings. Everything runs synchronously and nothing is caught, so a registration that
 * throws leaves those after it undone and hands the error to whoever started the application. The
 * functions take no arguments and return nothing; each area keeps its own handlers, and only the
 * order of the calls is decided here.
 */
import { registerAskChannels } from '../ask/channels'
import { registerBackupChannels } from '../backup/channels'
import { registerChatChannels } from '../chat/channels'
import { registerCloudChannels } from '../cloud/channels'
import { registerCompanionChannels } from '../companion/channels'
import { registerConversationChannels } from '../conversations/channels'
import { registerFileChannels } from '../files/channels'
import { registerMarkingChannels } from '../marking/channels'
import { registerGateChannels } from '../gates/channels'
import { registerImageChannels } from '../images/channels'
import { registerJobChannels } from '../analysis/channels'
import { registerKnowledgeChannels } from '../knowledge/channels'
import { registerLedgerChannels } from '../ledgers/channels'
import { registerOperationChannels } from '../operations/channels'
import { registerParentChannels } from '../parent/channels'
import { registerPromptChannels } from '../prompts/channels'
import { registerReciteChannels } from '../recite/channels'
import { registerRegisterChannels } from '../register/channels'
import { registerServiceChannels } from '../services/channels'
import { registerSettingsChannels } from '../settings/channels'
import { registerStoreChannels } from '../store/channels'
import { registerUpdateChannels } from '../update/channels'
import { registerUserChannels } from '../users/channels'
import { registerVoiceChannels } from '../voice/channels'
import { registerWakeWord } from '../voice/wakeWord'
import { registerWindowChannels } from '../windows/channels'
import { registerWrongBookChannels } from '../wrongbook/channels'
import { requireBound } from '../ipc/handle'
import { registerPageLog } from '../ipc/pageLog'

/** Binds every request channel, once, before the first window opens. */
export function registerIpc(): void {
  // Comes ahead of the channel registrations, so that it is already in place while they run.
  registerPageLog()
  registerOperationChannels()
  registerStoreChannels()
  registerConversationChannels()
  registerLedgerChannels()
  registerImageChannels()
  registerSettingsChannels()
  registerServiceChannels()
  registerCloudChannels()
  registerPromptChannels()
  registerJobChannels()
  registerMarkingChannels()
  registerRegisterChannels()
  registerAskChannels()
  registerChatChannels()
  registerCompanionChannels()
  registerGateChannels()
  registerReciteChannels()
  registerWrongBookChannels()
  registerKnowledgeChannels()
  registerVoiceChannels()
  registerWakeWord()
  registerParentChannels()
  registerUserChannels()
  registerFileChannels()
  registerBackupChannels()
  registerUpdateChannels()
  registerWindowChannels()
  // Has to stay the last call, because it can only take account of what was bound before it. A
  // newly added area belongs above this line.
  requireBound()
}
