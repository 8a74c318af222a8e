import fs from 'node:fs'
import { domainToUnicode } from 'node:url'
import { decodeLabel } from './punycode'

/** The name that an address asks for: its host part, or its path when it has none. Raises for a bad address. */
export function requestedName(address: string): string {
  const { hostname, pathname } = new URL(address)
  return decodeURIComponent(hostname || pathname.replace(/^\/+/, ''))
}

/** The Unicode form of a name that travelled as a host name; nothing where there is none of its own. */
export function unicodeName(name: string): string {
  const unicode = domainToUnicode(name)
  return unicode === name ? '' : unicode
}

/** Browsers normalise host names: width, case, invisible characters and the ideographic full stop get lost. */
const folded = (name: string) =>
  name
    .normalize('NFKC')
    .toLowerCase()
    .normalize('NFKC')
    .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
    .replaceAll('。', '.')

/**
 * The file of a folder that an address means although no file has exactly that name. It answers nothing but
 * names from the folder's own listing.
 */
export function closestName(address: string, dir: string): string | null {
  const { hostname, pathname } = new URL(address)
  // The Punycode was made from the escaped text, so it is undone first.
  const host = hostname.split('.').map(decodeLabel).join('.')
  const wanted = [host, pathname.replace(/^\/+/, '')].filter(Boolean).map((part) => folded(decode(part)))
  return fs.readdirSync(dir).find((name) => wanted.includes(folded(name))) ?? null
}

/** A percent sign may be part of the name itself once the Punycode is undone. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
