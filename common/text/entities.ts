import { characterEntitiesHtml4 } from 'character-entities-html4'

/** A hard blank means nothing in a text. */
const NAMED = new Map(Object.entries({ ...characterEntitiesHtml4, apos: "'", nbsp: ' ' }))

/** The text with the signs that HTML writes as names and numbers. */
export const decodeHtmlEntities = (text: string): string =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|([a-z]+\d*));/gi, (written, decimal, hex, name) => {
    if (name) return NAMED.get(name) ?? written
    const code = decimal ? Number(decimal) : parseInt(hex, 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : written
  })
