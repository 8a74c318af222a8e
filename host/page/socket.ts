// The page's end of the bridge socket.
import { compose, post, reader, type Head, type Message } from '../bridge/wire'
import { pack, unpack } from '../bridge/codec'
import { settings } from './settings'

/** Bigger messages may still be on their way when the page's script is held, so they are remembered. */
const BIG = 16_000

type Numbered = { seq: number; message: Message }

const socket = new WebSocket(`${settings().socket}.${settings().document}`)
socket.binaryType = 'arraybuffer'

let sent = 0
/** Messages that the main process has not confirmed, in order; empty except around big ones. */
let open: Numbered[] = []
let taker: (head: Head, value: unknown) => void = () => undefined

const transmit = (message: Message) => post(message, (data) => socket.send(data as string))
const read = reader((head, value) => {
  if (head.kind === 'kept') open = open.filter(({ seq }) => seq > (head.id ?? 0))
  else taker(head, value)
})

socket.onopen = () => open.forEach(({ message }) => transmit(message))
socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) =>
  read(typeof data === 'string' ? data : new Uint8Array(data))

export function onMessage(take: typeof taker): void {
  taker = take
}

export function send(head: Head, value: unknown): void {
  const message = compose(head, value)
  const connecting = socket.readyState === WebSocket.CONNECTING
  const size = message.bytes.reduce((sum, part) => sum + part.byteLength, message.text.length)
  sent++
  if (connecting || size > BIG || open.length > 0) {
    message.head.keep = true
    open.push({ seq: sent, message })
  }
  if (!connecting) transmit(message)
}

function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) {
    text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  }
  return btoa(text)
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0))
const asText = ({ text, bytes }: { text: string; bytes: Uint8Array[] }) => ({
  text,
  bytes: bytes.map(toBase64),
})

/**
 * Holds the page's script here until the main process has written the answer: the one way to wait for it that also
 * works while the page unloads, when browsers refuse every synchronous request.
 */
function askHost(_question: string): string | undefined {
  let answer: string | undefined
  debugger
  return answer
}

export function ask(channel: string, args: unknown[]): unknown {
  const { secret, document } = settings()
  // What was sent before must be dealt with before, even if the socket still holds it.
  const earlier = open.map(({ seq, message }) => ({ seq, head: message.head, ...asText(message) }))
  const question = { secret, document, sent, earlier, channel, ...asText(pack(args)) }
  const answer = askHost(JSON.stringify(question))
  if (answer !== undefined) {
    const { text, bytes } = JSON.parse(answer) as { text: string; bytes: string[] }
    return unpack({ text, bytes: bytes.map(fromBase64) })
  }
  // A document that has already been replaced can't be held any more, but still be heard.
  send({ kind: 'send', name: channel }, args)
  return undefined
}
