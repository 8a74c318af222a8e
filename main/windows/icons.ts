/*
 * Loads the application's icon from the first path that yields a picture. The tray takes the ico,
 * else the png shrunk to 16 × 16, else an empty image and a line in the log.
 */
import path from 'node:path'
import { app, nativeImage, type NativeImage } from 'electron'
import { logLine } from '../base/log'

function iconCandidates(extension: 'ico' | 'png'): string[] {
  const name = `icon.${extension}`
  const inApp = path.join(app.getAppPath(), 'assets', name)
  // An installed application looks beside its package first, then inside it.
  return app.isPackaged ? [path.join(process.resourcesPath, name), inApp] : [inApp]
}

/** The first candidate that decodes, else an empty image. */
export function loadIcon(extension: 'ico' | 'png'): NativeImage {
  for (const file of iconCandidates(extension)) {
    const image = nativeImage.createFromPath(file)
    // A missing or unreadable file gives an empty image and no exception, so this check moves the
    // search on.
    if (!image.isEmpty()) return image
  }
  return nativeImage.createEmpty()
}

export function trayImage(): NativeImage {
  const ico = loadIcon('ico')
  if (!ico.isEmpty()) return ico
  const png = loadIcon('png')
  if (!png.isEmpty()) return png.resize({ width: 16, height: 16 })
  logLine('boot', `⚠️ 找不到应用图标（试过 ${iconCandidates('ico').join(' / ')}），托盘将没有图标`)
  return nativeImage.createEmpty()
}
