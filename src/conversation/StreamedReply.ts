/** One request to a model whose reply arrives in pieces: what has come, how it ended, and its stop. */
import { bridge } from '../bridge'

/** Which events carry the pieces: those of conversations, or those of questions about material. */
type Road = 'chat' | 'kb'

interface Options {
  /** Begins the request's id, for the log. */
  kind?: string
  /** What is there already when a reply is continued. */
  text?: string
  /** Every piece as it comes. */
  onPiece?: (piece: string) => void
  /** The whole text now and then, which is often enough for a screen. */
  onText?: (text: string) => void
  /** How often, in milliseconds. */
  drawMs?: number
  onPhase?: (phase: string, info?: string) => void
}

const DRAW_MS = 50
/** Every so many characters the text is drawn a millisecond less often, or a long one would keep the window busy. */
const LONGER_PER = 200

let made = 0

export class StreamedReply {
  readonly id: string
  text: string
  /** Why the model ended, once it has: `length` where it had no more room, `repeat` where it went in circles. */
  reason = ''
  /** Somebody asked for its end. */
  stopped = false

  constructor(
    private readonly road: Road,
    private readonly options: Options = {},
  ) {
    this.id = `${options.kind ?? 'k'}${Date.now().toString(36)}_${++made}`
    this.text = options.text ?? ''
  }

  /** It can be written on. */
  get cut(): boolean {
    return this.reason === 'length'
  }

  /** Sends the request and follows it to its end; answers and fails as the request does. */
  async follow<T>(send: (id: string) => Promise<T>): Promise<T> {
    const { onPiece, onText, drawMs = DRAW_MS, onPhase } = this.options
    let drawing: ReturnType<typeof setTimeout> | undefined
    let drawn = -Infinity
    const draw = () => {
      drawing = undefined
      drawn = performance.now()
      onText?.(this.text)
    }
    const onDelta = (id: string, piece: string) => {
      if (id !== this.id) return
      this.text += piece
      onPiece?.(piece)
      if (!onText || drawing !== undefined) return
      const wait = drawn + drawMs + this.text.length / LONGER_PER - performance.now()
      // The first words are seen at once.
      if (wait > 0) drawing = setTimeout(draw, wait)
      else draw()
    }
    const onFinish = (id: string, reason: string) => {
      if (id === this.id) this.reason = reason
    }
    const ends =
      this.road === 'kb'
        ? [bridge.onKbDelta(onDelta), bridge.onKbFinish(onFinish)]
        : [
            bridge.onChatDelta(onDelta),
            bridge.onChatFinish(onFinish),
            bridge.onChatPhase((id, phase, info) => {
              if (id === this.id) onPhase?.(phase, info)
            }),
          ]
    try {
      return await send(this.id)
    } finally {
      if (drawing !== undefined) {
        clearTimeout(drawing)
        draw()
      }
      ends.forEach((end) => end())
    }
  }

  /** The request then fails, or answers what has come so far. */
  stop(): void {
    if (this.stopped) return
    this.stopped = true
    bridge.stopChat([this.id]).catch(() => {})
  }
}
