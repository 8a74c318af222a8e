import type { AppSettings } from '../../common/records/settings'
import { modelIdOf } from '../../common/settings/slots'
import { isStemSubject, stemVisionModel } from '../services/slots'

/** The model that explains a picture. A text model never stands in for it, since it would answer unseen. */
export function visionModelOf(settings: Pick<AppSettings, 'models'>, subject?: string): string {
  return (isStemSubject(subject) && stemVisionModel(settings)) || modelIdOf(settings.models, 'vision')
}
