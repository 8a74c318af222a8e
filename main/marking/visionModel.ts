import type { AppSettings } from '../../common/records/settings'
import { settingsPlace } from '../../common/names'
import { modelIdOf } from '../../common/settings/slots'
import { isStemSubject, stemVisionModel } from '../services/slots'

/** The model that explains a picture. A text model never stands in for it, since it would answer unseen. */
export function visionModelOf(settings: Pick<AppSettings, 'models'>, subject?: string): string {
  return (isStemSubject(subject) && stemVisionModel(settings)) || modelIdOf(settings.models, 'vision')
}

/** `what` is what can't be done without it. */
export const noVisionModel = (what: string): Error =>
  new Error(`还没配置视觉模型（${settingsPlace('model')}），没法${what}。`)
