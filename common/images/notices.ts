export const PHONE_FORMAT = '手机里的 HEIC 照片，请先存成 JPG'
export const NOT_SHOWN = `有一张图片在这里显示不出来，换一张吧。${PHONE_FORMAT}`
const PDF_CHOSEN =
  '选的是 PDF，要先变成图片才能用：打开这个 PDF，把作业那几页截图存下来，再选截图。也可以打印出来，用摄像头拍'

/** What to do instead with a file that is no picture, by how it begins; its name may say anything. */
export const noPictureText = (start: Uint8Array, otherwise: string): string =>
  String.fromCharCode(...start.subarray(0, 1024)).includes('%PDF-') ? PDF_CHOSEN : otherwise
