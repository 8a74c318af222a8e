/**
 * Takes a server-sent-event body apart into the JSON objects of its `data:` lines, however the bytes are cut.
 * Lines that are no JSON, comments and event names are skipped; a last line without its end is dropped.
 */
export class EventStreamReader {
  private readonly decoder = new TextDecoder()
  private rest = ''

  read(chunk: Uint8Array): unknown[] {
    const lines = (this.rest + this.decoder.decode(chunk, { stream: true })).split('\n')
    this.rest = lines.pop() ?? ''
    return lines.map((line) => parseLine(line.trim())).filter((event) => event !== undefined)
  }
}

function parseLine(line: string): unknown {
  if (!line.startsWith('data:')) return undefined
  try {
    // The closing "[DONE]" is no JSON either, and what follows it still counts.
    return JSON.parse(line.slice(5)) as unknown
  } catch {
    return undefined
  }
}
