// The few words of the X11 protocol that the browser can't say for us: hide a window, keep it above others …
import { readFileSync } from 'node:fs'
import { homedir, hostname } from 'node:os'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'

const padded = (length: number): number => (length + 3) & ~3

type Waiting = { seq: number; resolve: (reply: Buffer | null) => void }

/** The cookie that opens the display, when the desktop asks for one. */
function cookie(display: string): Buffer {
  try {
    const data = readFileSync(process.env.XAUTHORITY ?? join(homedir(), '.Xauthority'))
    let at = 0
    const field = () => {
      const length = data.readUInt16BE(at)
      at += 2 + length
      return data.subarray(at - length, at)
    }
    while (at < data.length) {
      const family = data.readUInt16BE(at)
      at += 2
      const [address, number, , secret] = [field(), field(), field(), field()] as const
      const here = family === 0xffff || address.toString() === hostname()
      if (here && (number.length === 0 || number.toString() === display)) return secret
    }
  } catch {
    // No such file: the display is open to its own user.
  }
  return Buffer.alloc(0)
}

export class X11 {
  root = 0
  #seq = 0
  #waiting: Waiting[] = []
  #data = Buffer.alloc(0)
  readonly #atoms = new Map<string, Promise<number>>()

  private constructor(private readonly socket: Socket) {}

  static async open(): Promise<X11> {
    const [, host = '', number = '0'] = /^(.*):(\d+)/.exec(process.env.DISPLAY ?? '') ?? []
    const local = host === '' || host === 'unix'
    const socket = local ? connect(`/tmp/.X11-unix/X${number}`) : connect(6000 + Number(number), host)
    // The application's life doesn't hang on its display.
    socket.unref()
    const x = new X11(socket)
    await x.#greet(cookie(number))
    return x
  }

  #greet(secret: Buffer): Promise<void> {
    const name = Buffer.from(secret.length ? 'MIT-MAGIC-COOKIE-1' : '')
    const hello = Buffer.alloc(12 + padded(name.length) + padded(secret.length))
    hello.write('l')
    hello.writeUInt16LE(11, 2)
    hello.writeUInt16LE(name.length, 6)
    hello.writeUInt16LE(secret.length, 8)
    name.copy(hello, 12)
    secret.copy(hello, 12 + padded(name.length))
    this.socket.write(hello)
    return new Promise((resolve, reject) => {
      this.socket.on('error', reject)
      this.socket.on('close', () => this.#waiting.splice(0).forEach((waiting) => waiting.resolve(null)))
      let greeted = false
      this.socket.on('data', (chunk) => {
        this.#data = Buffer.concat([this.#data, chunk])
        if (greeted) return this.#read()
        if (this.#data.length < 8) return
        const length = 8 + this.#data.readUInt16LE(6) * 4
        if (this.#data.length < length) return
        if (this.#data[0] !== 1) return reject(new Error('The display refused the connection'))
        const formats = this.#data[29] ?? 0
        this.root = this.#data.readUInt32LE(40 + padded(this.#data.readUInt16LE(24)) + formats * 8)
        this.#data = this.#data.subarray(length)
        greeted = true
        resolve()
      })
    })
  }

  #read(): void {
    while (this.#data.length >= 32) {
      const kind = this.#data[0]
      const length = 32 + (kind === 1 ? this.#data.readUInt32LE(4) * 4 : 0)
      if (this.#data.length < length) return
      const message = this.#data.subarray(0, length)
      this.#data = this.#data.subarray(length)
      if (kind === undefined || kind > 1) continue
      const seq = message.readUInt16LE(2)
      const at = this.#waiting.findIndex((waiting) => waiting.seq === seq)
      if (at >= 0) this.#waiting.splice(at, 1)[0]?.resolve(kind === 1 ? message : null)
    }
  }

  /** Sends a request; its length is written into it here. */
  #send(opcode: number, detail: number, body: Buffer): void {
    const request = Buffer.alloc(4 + padded(body.length))
    request[0] = opcode
    request[1] = detail
    request.writeUInt16LE(request.length / 4, 2)
    body.copy(request, 4)
    this.#seq = (this.#seq + 1) & 0xffff
    this.socket.write(request)
  }

  #ask(opcode: number, detail: number, body: Buffer): Promise<Buffer | null> {
    this.#send(opcode, detail, body)
    return new Promise((resolve) => this.#waiting.push({ seq: this.#seq, resolve }))
  }

  atom(name: string): Promise<number> {
    const known = this.#atoms.get(name)
    if (known) return known
    const body = Buffer.alloc(4 + name.length)
    body.writeUInt16LE(name.length)
    body.write(name, 4)
    const atom = this.#ask(16, 0, body).then((reply) => reply?.readUInt32LE(8) ?? 0)
    this.#atoms.set(name, atom)
    return atom
  }

  async children(window: number): Promise<number[]> {
    const reply = await this.#ask(15, 0, words(window))
    return reply
      ? Array.from({ length: reply.readUInt16LE(16) }, (_, i) => reply.readUInt32LE(32 + i * 4))
      : []
  }

  async property(window: number, name: string): Promise<Buffer> {
    const reply = await this.#ask(20, 0, words(window, await this.atom(name), 0, 0, 256))
    if (!reply) return Buffer.alloc(0)
    return reply.subarray(32, 32 + (reply.readUInt32LE(16) * (reply[1] ?? 0)) / 8)
  }

  async setProperty(window: number, name: string, type: string, data: Buffer, format: 8 | 32): Promise<void> {
    const head = words(
      window,
      await this.atom(name),
      await this.atom(type),
      format,
      data.length / (format / 8),
    )
    this.#send(18, 0, Buffer.concat([head, data]))
  }

  map(window: number): void {
    this.#send(8, 0, words(window))
  }

  unmap(window: number): void {
    this.#send(10, 0, words(window))
  }

  /** Asks the window manager for something, in the way that is meant for it. */
  async tellManager(window: number, name: string, ...data: number[]): Promise<void> {
    const event = Buffer.alloc(32)
    event[0] = 33
    event[1] = 32
    event.writeUInt32LE(window, 4)
    event.writeUInt32LE(await this.atom(name), 8)
    data.forEach((value, i) => event.writeUInt32LE(value, 12 + i * 4))
    this.#send(25, 0, Buffer.concat([words(this.root, 0x180000), event]))
  }
}

export const words = (...values: number[]): Buffer => {
  const data = Buffer.alloc(values.length * 4)
  values.forEach((value, i) => data.writeUInt32LE(value, i * 4))
  return data
}
