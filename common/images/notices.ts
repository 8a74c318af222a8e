export const PHONE_FORMAT = '手机里的 HEIC 照片，请先存成 JPG'
export const NOT_SHOWN = `有一张图片在这里显示不出来，换一张吧。${PHONE_FORMAT}`
