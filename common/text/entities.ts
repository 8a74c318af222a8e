/** The signs that HTML writes as names and numbers. */

const NAMED: Record<string, string> = {
  lt: '<',
  gt: '>',
  quot: '"',
  nbsp: ' ',
  mdash: '—',
  ndash: '–',
  hellip: '…',
  ldquo: '“',
  rdquo: '”',
  lsquo: '‘',
  rsquo: '’',
  times: '×',
  minus: '−',
  divide: '÷',
  plusmn: '±',
  deg: '°',
  le: '≤',
  ge: '≥',
  ne: '≠',
  middot: '·',
  apos: "'",
}
const NAMED_RE = new RegExp(`&(${Object.keys(NAMED).join('|')});`, 'g')

function character(written: string, code: number): string {
  return code <= 0x10ffff ? String.fromCodePoint(code) : written
}

export function decodeHtmlEntities(text: string): string {
  return (
    text
      .replace(/&#x([0-9a-f]+);/gi, (written, hex: string) => character(written, parseInt(hex, 16)))
      .replace(/&#(\d+);/g, (written, digits: string) => character(written, Number(digits)))
      .replace(NAMED_RE, (_, name: string) => NAMED[name]!)
      // Last, so that an escaped entity isn't decoded twice.
      .replaceAll('&amp;', '&')
  )
}
