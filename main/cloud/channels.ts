/*
 * Lets the page pull a stage's recommended models through `models:sync`.
 */
import { handle } from '../ipc/handle'
import { syncModelConfig } from './modelConfigSync'

export function registerCloudChannels(): void {
  handle('models:sync', (_from, stage) => syncModelConfig(stage))
}
