/** Tells what of a reply can't be meant as Markdown, and would keep the window busy or run out of stack as such. */

/** More quotes and lists inside each other than anybody writes. */
const DEEPEST = 100
/** Signs and lines between two blank lines. The parser's effort may grow with their square. */
const MOST_SIGNS = 4000
const SIGN = /[!-/:-@[-`{-~\r\n]/g

/** The blanks and the marks of quotes and lists that a line begins with. */
const BEGINNING = /^([ \t]*)((?:>[ \t]*|(?:[-+*]|\d{1,9}[.)])[ \t]+)*)/

const depthOf = (line: string): number => {
  const [, indent = '', marks = ''] = BEGINNING.exec(line)!
  return indent.length / 2 + (marks.match(/[>\-+*.)]/g)?.length ?? 0)
}

/** Whether a part of a text is shown as it was written. */
export const isBeyondMarkdown = (text: string): boolean =>
  (text.match(SIGN)?.length ?? 0) > MOST_SIGNS || text.split('\n').some((line) => depthOf(line) > DEEPEST)
