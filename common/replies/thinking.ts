/** Some models write their thoughts into the answer, between tags at its beginning. */

const OPEN = /^\s*<(think|thinking|thought|reasoning)>/i
const MAYBE_OPEN = /^\s{0,200}(?:<[a-z]{0,9})?$/i

/** Nobody sees them, and every reader would stumble over them. */
const UNSEEN = /[\r\u00ad\u200b\u2060\ufeff]/g

/** What some vision models put around an answer. */
const BOX = /<\|(?:begin|end)_of_box\|>/g
const MAYBE_BOX = /<(?:\|[a-z_]{0,12}\|?)?$/

/** Takes the thoughts and unseen signs out of an answer that arrives in pieces. */
export class ThinkingFilter {
  private held = ''
  /** What may be the beginning of a mark. */
  private mark = ''
  private state: 'start' | 'thinking' | 'text' = 'start'
  private end = ''

  constructor(
    private readonly onText: (piece: string) => void,
    private readonly onThinking: (piece: string) => void = () => {},
  ) {}

  add(written: string): void {
    const text = (this.mark + written.replace(UNSEEN, '').replaceAll('\u00a0', ' ')).replace(BOX, '')
    this.mark = MAYBE_BOX.exec(text)?.[0] ?? ''
    this.take(text.slice(0, text.length - this.mark.length))
  }

  private take(piece: string): void {
    if (this.state === 'text') return this.put(piece)
    this.held += piece
    // Several blocks may follow each other.
    while (this.passBlock());
  }

  /** Whether a block of thoughts has ended, so that another one may begin. */
  private passBlock(): boolean {
    if (this.state === 'start') {
      const open = OPEN.exec(this.held)
      if (!open) {
        if (!MAYBE_OPEN.test(this.held)) this.release()
        return false
      }
      this.state = 'thinking'
      this.end = `</${open[1]}>`
      this.held = this.held.slice(open[0].length)
    }
    const close = this.held.search(new RegExp(this.end, 'i'))
    // An end tag may arrive in two pieces.
    const known = close < 0 ? Math.max(0, this.held.length - this.end.length + 1) : close
    if (known > 0) this.onThinking(this.held.slice(0, known))
    this.held = this.held.slice(known)
    if (close < 0) return false
    this.held = this.held.slice(this.end.length)
    this.state = 'start'
    return true
  }

  /** Hands out what was held back; thoughts that never ended are no answer. */
  finish(): void {
    this.take(this.mark)
    this.mark = ''
    if (this.state === 'start') this.release()
    else if (this.state === 'thinking' && this.held) this.onThinking(this.held)
    this.held = ''
  }

  private release(): void {
    this.state = 'text'
    const text = this.end ? this.held.trimStart() : this.held
    this.held = ''
    this.put(text)
  }

  private put(piece: string): void {
    if (piece) this.onText(piece)
  }
}

/** The answer without the thoughts at its beginning, also where a service has swallowed their opening tag. */
export function withoutThinking(reply: string, onThinking?: (thoughts: string) => void): string {
  let text = ''
  const filter = new ThinkingFilter((piece) => (text += piece), onThinking)
  filter.add(reply)
  filter.finish()
  const end = /<\/think(?:ing)?>\s*/i.exec(text)
  return end && !/<think/i.test(text) ? text.slice(end.index + end[0].length) : text
}
