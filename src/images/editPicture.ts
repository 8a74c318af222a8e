import type { ImageEdit } from '../../common/images/edit'
import { bridge } from '../bridge'
import { editPixels } from './encode'
import { readPicture } from './readPicture'
import { isDataUrl, storedImageName } from './references'

/** Covers and cuts a picture; answers a JPEG data URL. */
export async function editPicture(reference: string, edit: ImageEdit): Promise<string> {
  const name = isDataUrl(reference) ? undefined : storedImageName(reference)
  // Where the file lies it takes a fraction of the time. What can't be read there may still be shown here.
  const edited = name && (await bridge.editImage(name, edit).catch(() => ''))
  return edited || editPixels({ ...edit, source: await readPicture(reference) })
}
