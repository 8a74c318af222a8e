// Holds what we offer against Electron's own types, so that no member drifts away from its original. Only types: a
// difference keeps the project from compiling, and nothing of this runs.
import type * as Electron from 'electron'
import type * as Host from './index'
import type * as Preload from './preload'

/** Electron lists every event in them; ours take any name. */
type OfEmitter = keyof NodeJS.EventEmitter

/**
 * Every member of ours that Electron has too must be usable in its place. `Partly` names those that hand out or take
 * another of our classes, which has fewer members than its original and is held against that by itself.
 */
type Fits<
  Ours extends Pick<Real, Exclude<keyof Ours & keyof Real, OfEmitter | Partly>>,
  Real,
  Partly extends PropertyKey = never,
> = Ours

type Window = Host.BrowserWindow
type Contents = Window['webContents']
type Session = Contents['session']

export type Checks = [
  Fits<typeof Host.app, Electron.App, 'commandLine'>,
  Fits<typeof Host.app.commandLine, Electron.CommandLine>,
  Fits<typeof Host.dialog, Electron.Dialog>,
  Fits<typeof Host.ipcMain, Electron.IpcMain>,
  Fits<typeof Host.net, Electron.Net>,
  Fits<typeof Host.protocol, Electron.Protocol>,
  Fits<typeof Host.shell, Electron.Shell>,
  Fits<
    typeof Host.screen,
    Electron.Screen,
    `get${'PrimaryDisplay' | 'AllDisplays' | 'DisplayMatching' | 'DisplayNearestPoint'}`
  >,
  Fits<ReturnType<typeof Host.screen.getPrimaryDisplay>, Electron.Display>,
  Fits<ReturnType<typeof Host.nativeImage.createEmpty>, Electron.NativeImage, 'resize'>,
  Fits<Window, Electron.BrowserWindow, 'webContents' | 'getParentWindow'>,
  Fits<Contents, Electron.WebContents, 'session' | 'mainFrame'>,
  Fits<Contents['mainFrame'], Electron.WebFrameMain>,
  Fits<Session, Electron.Session, 'webRequest'>,
  Fits<Host.Tray, Electron.Tray, 'setContextMenu'>,
  Fits<Host.Menu, Electron.Menu, 'items' | 'append' | 'getMenuItemById' | 'popup'>,
  Fits<typeof Preload.ipcRenderer, Electron.IpcRenderer>,
  Fits<typeof Preload.contextBridge, Electron.ContextBridge>,
]

/** Nothing is offered under a name that Electron doesn't export. */
export type Names = Pick<typeof Electron, keyof typeof Host>
