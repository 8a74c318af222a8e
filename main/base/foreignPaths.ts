import path from 'node:path'
import { machineRoot } from './dataRoot'

/** From the root of a drive on. Windows has a dozen forms that name another computer, and none of them begins so. */
const ON_DRIVE = /^(?:[a-z]:)?[\\/](?:[^\\/?]|$)/i

/**
 * Whether a path out of stored or imported data may be looked at. Already a look makes Windows sign in at the computer that
 * the path names, and a stranger's record may name one of his. Our own folder may lie on another one by the user's wish.
 */
export function isOursToReach(file: string, own = machineRoot(), paths: path.PlatformPath = path): boolean {
  if (ON_DRIVE.test(file)) return true
  const within = paths.isAbsolute(file) ? paths.relative(own, file) : '..'
  return !paths.isAbsolute(within) && within.split(paths.sep)[0] !== '..'
}
