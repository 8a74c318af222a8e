import { Menu, type BrowserWindow, type ContextMenuParams, type MenuItemConstructorOptions } from 'electron'

type EditRole = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'

export const COMMANDS: Record<EditRole, { label: string; flag: keyof ContextMenuParams['editFlags'] }> = {
  undo: { label: '撤销', flag: 'canUndo' },
  redo: { label: '重做', flag: 'canRedo' },
  cut: { label: '剪切', flag: 'canCut' },
  copy: { label: '复制', flag: 'canCopy' },
  paste: { label: '粘贴', flag: 'canPaste' },
  delete: { label: '删除', flag: 'canDelete' },
  selectAll: { label: '全选', flag: 'canSelectAll' },
}

export const EDITABLE = ['undo', 'redo', null, 'cut', 'copy', 'paste', 'delete', null, 'selectAll'] as const
const READABLE = ['copy', 'selectAll'] as const

/** The menu for one right-click; a greyed item tells the pupil that the step cannot be done here. */
function menuTemplate({
  isEditable,
  editFlags,
}: Pick<ContextMenuParams, 'isEditable' | 'editFlags'>): MenuItemConstructorOptions[] {
  return (isEditable ? EDITABLE : READABLE).map((role) => {
    if (role === null) return { type: 'separator' }
    const { label, flag } = COMMANDS[role]
    return { label, role, enabled: editFlags[flag] }
  })
}

/** Gives a window the native right-click menu; without it text could be selected but not copied by mouse. */
export function attachContextMenu(window: BrowserWindow): void {
  window.webContents.on('context-menu', (_event, params) => {
    Menu.buildFromTemplate(menuTemplate(params)).popup({ window })
  })
}
