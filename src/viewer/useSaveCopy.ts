import { useState } from 'react'
import type { SaveResult } from '../images/saveFile'
import { saveImageAs } from '../images/saveImage'
import { useTimed } from '../ui/controls/useTimed'

function noteOf(result: SaveResult): string {
  switch (result.kind) {
    case 'ok':
      return result.path ? `已保存到 ${result.path}` : `已保存为 ${result.name}`
    case 'canceled':
      return '已取消保存'
    case 'error':
      return `没存成：${result.message}`
  }
}

/** Saving a copy of the picture that a stage or window shows, with its line for the pupil. */
export function useSaveCopy(url: string, name: string) {
  const [saving, setSaving] = useState(false)
  const [note, setNote] = useTimed<string>(2600)
  async function save() {
    if (saving) return
    setSaving(true)
    setNote(noteOf(await saveImageAs(url, name)))
    setSaving(false)
  }
  return { save, saving, note }
}
