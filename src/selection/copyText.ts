function copyByCommand(text: string): boolean {
  const box = document.createElement('textarea')
  box.value = text
  box.readOnly = true
  box.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;border:0;padding:0'
  document.body.append(box)
  try {
    box.select()
    return document.execCommand('copy')
  } finally {
    box.remove()
  }
}

/** Puts a text on the clipboard and answers whether it is there. */
export async function copyText(text: string): Promise<boolean> {
  if (!text.trim()) return false
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    // Refused without the focus or a permission; the older way needs neither.
  }
  try {
    return copyByCommand(text)
  } catch {
    return false
  }
}
