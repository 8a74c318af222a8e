/** Editing and looking at photos that belong to no assignment yet. */
import { late } from '../ui/late'
import { openOverlay } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import { imageUrl } from '../images/references'
import { openPhotoFloat } from '../photo/openPhotoFloat'

const PhotoEditorDialog = late(async () => (await import('../photo/PhotoEditorDialog')).PhotoEditorDialog)

/** Answers the name of the edited version, which is a new file; nothing when the pupil leaves it as it is. */
export async function editPhoto(
  name: string,
  shotNo: number,
  actPrefix: string,
): Promise<string | undefined> {
  const edited = await new Promise<string>((resolve) => {
    const end = (dataUrl: string) => {
      close()
      resolve(dataUrl)
    }
    const close = openOverlay(PhotoEditorDialog, {
      imgSrc: imageUrl(name),
      shotNo,
      actPrefix,
      onConfirm: end,
      onCancel: () => end(''),
    })
  })
  if (!edited) return undefined
  try {
    const stored = await bridge.saveImage(edited)
    if (!stored) throw new Error('落盘没返回文件名')
    return stored
  } catch (error) {
    throw new Error(`编辑后没存住：${plainMessage(error)}，这张还是编辑前的样子`, { cause: error })
  }
}

/** Shows one of the photos in a window that pages through all of them. */
export function viewPhotos(names: readonly string[], index: number, label: string): void {
  const group = names.map((name, at) => ({ src: imageUrl(name), alt: `${label} 第 ${at + 1} 张` }))
  const photo = group[index]
  if (photo) openPhotoFloat(photo.src, photo.alt, group)
}
