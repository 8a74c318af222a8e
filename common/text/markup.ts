/**
 * Finds what is closed in a text that a model wrote, in linear time. A pattern such as `<[^>]*>` searches the whole
 * rest for every beginning that has no end, and a model in a loop writes thousands of them.
 */

type Put = string | ((whole: string, ...groups: string[]) => string)

/** Replaces what ends with `end`; behind the last one nothing is complete. */
export function replaceClosed(text: string, end: string, pattern: RegExp, put: Put): string {
  const last = text.lastIndexOf(end)
  const stop = last < 0 ? 0 : last + end.length
  return text.slice(0, stop).replace(pattern, put as string) + text.slice(stop)
}

/** The text up to the last end tag of that name, beyond which no such element is complete. */
export const upToLastEnd = (html: string, name: string): string =>
  new RegExp(`^[^]*</${name}\\s*>`, 'i').exec(html)?.[0] ?? ''

/** The start tag with its attributes, and the content. A start tag doesn't hold the beginning of another one. */
const element = (name: string, flags: string): RegExp =>
  new RegExp(`<${name}\\b((?:(?!<${name}\\b)[^>])*)>([^]*?)</${name}\\s*>`, flags)

/** The content of the first element of that name. */
export const firstElement = (html: string, name: string): string | undefined =>
  element(name, 'i').exec(upToLastEnd(html, name))?.[2]

/** Replaces the elements of that name with their contents; `put` gets the attributes and the content. */
export function replaceElements(html: string, name: string, put: Put): string {
  const complete = upToLastEnd(html, name)
  return complete.replace(element(name, 'gi'), put as string) + html.slice(complete.length)
}

/** Whether a link leads anywhere: "[B](正确)" and a[i](x) are no links. */
export const isAddress = (url: string): boolean => /^(?:[a-z][a-z+.-]{1,20}:|www\.|[#/])/i.test(url)

/** Links of Markdown leave their words, and pictures the text that is put for them. */
export const withoutLinks = (text: string, picture: string, isLink = (_url: string) => true): string =>
  replaceClosed(text, ')', /(!?)\[([^[\]]*)\]\(([^)]*)\)/g, (whole, isPicture, words, url) => {
    if (isPicture) return picture
    return isLink(url!) ? words! : whole
  })
