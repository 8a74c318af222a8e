import path from 'node:path'
import { baseName } from '../base/userFiles'

/** Three bytes for each character still leave room for the id where a name may have 255 bytes. */
const NAME_MAX = 75
const EXTENSION_MAX = 12

/** The name under which a file from a phone is kept: phones allow names that Windows can't store. */
export function storedName(name: unknown): string {
  const whole = baseName(name)
  const extension = path.extname(whole)
  const kept = extension.length <= EXTENSION_MAX ? extension : ''
  const stem = whole.slice(0, whole.length - kept.length).slice(0, NAME_MAX - kept.length)
  // A lone surrogate is half of a character that the cut divided.
  const safe = (stem + kept).replace(/[\p{Cc}\p{Cs}<>:"|?*]/gu, '_').replace(/(?<![. ])[. ]+$/, '')
  return safe || '文件'
}

const PROGRAMS = new Set(
  (
    'exe com scr pif cpl bat cmd msi msp msix msixbundle appx appxbundle appinstaller application appref-ms ' +
    'lnk url reg hta chm msc js jse vbs vbe vb wsf wsh wsc sct ps1 jar py pyw xll diagcab settingcontent-ms ' +
    'ps1xml website search-ms library-ms rdp iso img vhd vhdx'
  ).split(' '),
)

/** Whether Windows would run such a file, or what it brings along, instead of showing it. */
export const isProgram = (name: string): boolean =>
  PROGRAMS.has(
    path
      .extname(name.replace(/(?<![. ])[. ]+$/, ''))
      .slice(1)
      .toLowerCase(),
  )
