import { count } from './markdownParts'

/** So much may wait for its end; what takes longer was no formula. */
const LONGEST_WAIT = 600

/**
 * The last part of a reply that is still being written, as it will look: a formula waits until it is whole, and bold
 * text is bold from its first word on.
 */
export function withoutLooseEnds(text: string): string {
  const from = text.lastIndexOf('\n\n') + 1
  const done = text.slice(0, from)
  let tail = text.slice(from)
  const rest = tail.replace(/`[^`\n]*`|\$\$[^]+?\$\$|\$[^$\n]+\$|\\\[[^]+?\\\]|\\\([^\n]+?\\\)/g, (whole) =>
    '\0'.repeat(whole.length),
  )
  const open = [rest.search(/\$\$|\\\[|\$(?=[^\s\d][^\n]*$)|\$$|\\\([^\n]*$|\\[A-Za-z]*$/)]
  const line = rest.slice(rest.lastIndexOf('\n') + 1)
  for (const { index } of line.matchAll(/\\?[A-Za-z]+\{/g)) {
    let command = line.slice(index)
    for (let before = ''; before !== command;) {
      before = command
      command = command.replace(/\{[^{}]*\}/g, '\0')
    }
    // A group is open, or the command may still get another one.
    if (/\{|^\\?[A-Za-z]+\0+$/.test(command)) open.push(rest.length - line.length + index)
  }
  const cut = Math.min(...open.filter((index) => index >= 0))
  if (tail.length - cut < LONGEST_WAIT) tail = tail.slice(0, cut)
  return done + closeBold(tail)
}

function closeBold(text: string): string {
  const marks = /\**$/.exec(text)![0].length
  const whole = marks % 2 ? text.slice(0, -1) : text
  if (count(whole.slice(whole.lastIndexOf('\n') + 1), '**') % 2 === 0) return whole
  return whole.endsWith('**') ? whole.slice(0, -2) : `${whole.trimEnd()}**`
}
