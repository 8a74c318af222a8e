/** A vector picture is none: a few lines of it can keep the window busy for ever. */
export const isPhoto = ({ type }: Blob): boolean => type.startsWith('image/') && !type.includes('svg')

export const dataUrlOf = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(new Error('读图失败'))
    reader.readAsDataURL(file)
  })
