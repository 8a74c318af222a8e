import { app, Menu } from 'electron'
import { COMMANDS, EDITABLE } from './contextMenu'

/**
 * The menu bar that Alt shows. The host's own is in English and opens the developer tools, also in an installed
 * application.
 */
export function setAppMenu(): void {
  const menu = Menu.buildFromTemplate([
    {
      label: '编辑',
      submenu: EDITABLE.map((role) => (role ? { label: COMMANDS[role].label, role } : { type: 'separator' })),
    },
    {
      label: '显示',
      submenu: [
        { label: '重新加载', role: 'reload' },
        { type: 'separator' },
        { label: '放大', role: 'zoomIn' },
        // The key of the item above is + with Shift.
        { label: '放大', role: 'zoomIn', accelerator: 'CommandOrControl+=', visible: false },
        { label: '缩小', role: 'zoomOut' },
        { label: '实际大小', role: 'resetZoom' },
        { label: '全屏', role: 'togglefullscreen' },
        ...(app.isPackaged ? [] : [{ label: '开发者工具', role: 'toggleDevTools' } as const]),
      ],
    },
    {
      label: '窗口',
      submenu: [
        { label: '最小化', role: 'minimize' },
        { label: '关闭', role: 'close' },
      ],
    },
  ])
  Menu.setApplicationMenu(menu)
}
