/**
 * Takes a server-sent-event body apart into the JSON objects of its `data:` lines, however the bytes are cut.
 * Lines that are no JSON, comments and event names are skipped; a last line without its end is no event of its own.
 */
export class EventStreamReader {
  private readonly decoder = new TextDecoder()
  private rest = ''
  private isClosed = false

  /** Whether the closing event has come; it says all that it has to say before its line ends. */
  get closed(): boolean {
    return this.isClosed || isClosing(this.rest.trim())
  }

  /** What a line holds that never ended, if it came whole. */
  get unended(): unknown {
    return parseLine(this.rest.trim())
  }

  read(chunk: Uint8Array): unknown[] {
    const lines = (this.rest + this.decoder.decode(chunk, { stream: true })).split('\n')
    this.rest = lines.pop() ?? ''
    const whole = lines.map((line) => line.trim())
    this.isClosed ||= whole.some(isClosing)
    return whole.map(parseLine).filter((event) => event !== undefined)
  }
}

const isClosing = (line: string) => /^data:\s*\[DONE\]$/.test(line)

function parseLine(line: string): unknown {
  if (!line.startsWith('data:')) return undefined
  try {
    // The closing "[DONE]" is no JSON either, and what follows it still counts.
    return JSON.parse(line.slice(5)) as unknown
  } catch {
    return undefined
  }
}
