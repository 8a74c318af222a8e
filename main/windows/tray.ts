import { Menu, Tray } from 'electron'
import { quitApp } from '../operations/quitting'
import { trayImage } from './icons'
import { showMainWindow } from './mainWindow'

/** Held for the life of the process: a collected tray object takes its icon with it. */
let tray: Tray | undefined

export function createTray(): void {
  tray = new Tray(trayImage())
  tray.setToolTip('Pelomi')
  tray.setContextMenu(
    Menu.buildFromTemplate([
      { label: '显示主界面', click: showMainWindow },
      { type: 'separator' },
      { label: '退出', click: quitApp },
    ]),
  )
  tray.on('click', showMainWindow)
}
