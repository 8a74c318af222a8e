import { LEFT_OUT } from '../../common/images/leftOut'
import type { AppSettings } from '../../common/records/settings'
import { toImageList, type Photos } from '../dialogue/payload'
import { turnImages } from '../dialogue/turnImages'
import { noVisionModel, visionModelOf } from '../marking/visionModel'

interface Shown {
  reqId: string
  images?: string[] | string
  subject?: string
}

/** The photos that go along with a question, of which those of an earlier one (not `fresh`) can be done without. */
export async function questionPhotos(
  settings: AppSettings,
  { reqId, images, subject }: Shown,
  fresh: boolean,
): Promise<Photos> {
  const shown = toImageList(images)
  if (shown.length > 0 && !visionModelOf(settings, subject))
    throw fresh ? noVisionModel('看图回答') : new Error(LEFT_OUT)
  return turnImages(shown, reqId, !fresh)
}
