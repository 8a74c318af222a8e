/*
 * Asks for a new name for one favourite and hands it to onName, which does the saving. The dialog
 * closes itself only after that promise has been fulfilled; a failure stays visible at the field,
 * with the typed text kept for another try.
 */
import { useState } from 'react'
import type { FavoriteItem } from '../../common/records/study'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button } from '../ui/controls/Button'
import { TextField } from '../ui/controls/TextField'
import { requestErrorText } from '../window/requestError'

type RenameDialogProps = {
  favorite: FavoriteItem
  /** An empty name keeps the old one. */
  onName: (name: string) => Promise<void>
  onClose: () => void
}

export function RenameDialog({ favorite, onName, onClose }: RenameDialogProps) {
  const [name, setName] = useState(favorite.name)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState<string>()
  const save = async () => {
    // Enter in the text field calls save directly and does not pass the busy button, so a second
    // save has to be turned away here.
    if (saving) return
    setSaving(true)
    try {
      // A name of blanks falls back to the present one, and to the fixed text if that is empty
      // too.
      await onName(name.trim() || favorite.name || '未命名导图')
      onClose()
    } catch (failure) {
      setError(requestErrorText(failure))
      // Needed only after a failure, since success closes the dialog.
      setSaving(false)
    }
  }
  return (
    <ModalDialog
      title="重命名收藏"
      width="s"
      data-act="kbv-rename"
      onClose={onClose}
      saving={saving}
      foot={
        <>
          <Button onClick={onClose}>取消</Button>
          <Button look="main" data-act="kbv-rename-ok" busy={saving} onClick={() => void save()}>
            保存
          </Button>
        </>
      }
    >
      <TextField
        data-first-focus
        data-act="kbv-rename-name"
        label="新名字"
        value={name}
        error={error}
        onFocus={(event) => event.currentTarget.select()}
        onValue={setName}
        onEnter={() => void save()}
      />
    </ModalDialog>
  )
}
