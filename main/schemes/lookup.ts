import { imageExists, imagePath } from '../images/images'
import { uploadExists, uploadPath } from '../images/uploads'
import { logLine } from '../base/log'
import { inboxDir, inboxFileExists, inboxFilePath } from '../parent/inbox'
import { closestName, requestedName, unicodeName } from './names'

/** The stored picture that an address means, as a path; nothing when there is none. Raises for a bad address. */
export function findImage(address: string): string | null {
  const name = resolve('appimg', requestedName(address), imageExists)
  logLine('appimg', `${name.found ? '题图已送达' : '题图不存在'} ${name.text}`)
  return name.found ? imagePath(name.text) : null
}

/** The upload that an address means, else the file from the parents. */
export function findFile(address: string): string | null {
  const asked = requestedName(address)
  let name = resolve('appfile', asked, (text) => uploadExists(text) || inboxFileExists(text))
  const closest = asked && !name.found ? closestName(address, inboxDir()) : null
  if (closest) {
    name = { text: closest, found: true }
    logFallback('appfile', asked, closest)
  }
  logLine('appfile', `${name.found ? '附件已送达' : '附件不存在'} ${name.text}`)
  if (!name.found) return null
  return uploadExists(name.text) ? uploadPath(name.text) : inboxFilePath(name.text)
}

function resolve(scheme: string, name: string, exists: (name: string) => boolean) {
  if (!name || exists(name)) return { text: name, found: !!name }
  const unicode = unicodeName(name)
  if (!unicode || !exists(unicode)) return { text: name, found: false }
  logFallback(scheme, name, unicode)
  return { text: unicode, found: true }
}

function logFallback(scheme: string, name: string, found: string): void {
  logLine(scheme, `punycode 兜底命中 ${name} -> ${found}`)
}
