import { fork, type ChildProcess } from 'node:child_process'
import type { StartReply } from './wakeWordEngine'

type Question = { do: 'start' } | { do: 'feed'; samples: Float32Array } | { do: 'stop' }
export type EngineRequest = Question & { id: number }
export type EngineReply = { id: number; value?: StartReply | string; error?: string }

interface Waiting {
  resolve(value: EngineReply['value']): void
  reject(error: Error): void
}

class EngineGone extends Error {}

/** One process of the engine, which answers in the order of the questions. */
class Engine {
  private readonly child: ChildProcess
  private readonly waiting = new Map<number, Waiting>()
  private nextId = 1
  private complaint = ''

  constructor(script: string, args: string[]) {
    const child = fork(script, args, {
      // Electron's program runs a script like Node with this set; Node itself ignores it.
      env: { ...process.env, ELECTRON_RUN_AS_NODE: '1' },
      execArgv: [],
      // Keeps the samples floats on their way.
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    })
    this.child = child
    child.stderr!.on('data', (text: Buffer) => {
      this.complaint = (this.complaint + text.toString()).slice(-2000)
    })
    child.once('error', (error) => this.gone(error.message))
    child.once('close', (code, signal) => this.gone(`引擎进程意外结束（${code ?? signal}）`))
    child.on('message', (reply: EngineReply) => this.receive(reply))
    // An idle engine must not keep a quitting application alive; it ends with the application.
    child.unref()
    ;(child.stderr as unknown as { unref(): void }).unref()
    child.channel?.unref()
  }

  get alive(): boolean {
    return this.child.connected
  }

  ask(question: Question): Promise<EngineReply['value']> {
    return new Promise((resolve, reject) => {
      const id = this.nextId++
      this.waiting.set(id, { resolve, reject })
      this.child.channel?.ref()
      this.child.send({ id, ...question }, (error) => error && this.gone(error.message))
    })
  }

  end(): void {
    if (this.alive) this.child.disconnect()
  }

  private receive({ id, value, error }: EngineReply): void {
    const waiting = this.waiting.get(id)
    this.waiting.delete(id)
    if (this.waiting.size === 0) this.child.channel?.unref()
    if (error === undefined) waiting?.resolve(value)
    else waiting?.reject(new Error(error))
  }

  private gone(reason: string): void {
    const said = this.complaint.trim().split('\n').at(-1)
    const error = new EngineGone(said ? `${reason}：${said}` : reason)
    for (const { reject } of this.waiting.values()) reject(error)
    this.waiting.clear()
  }
}

/** The wake-word detector, seen from the application. An engine that has died is replaced at the next start. */
export class WakeProcess {
  private engine?: Engine
  /** One spell of listening. What was heard in an earlier one no longer counts. */
  private spell?: object

  constructor(
    private readonly script: string,
    private readonly modelDir: string,
    private readonly keywordsFile: string,
  ) {}

  async start(): Promise<StartReply> {
    if (!this.engine?.alive) this.engine = new Engine(this.script, [this.modelDir, this.keywordsFile])
    this.spell ??= {}
    try {
      return (await this.engine.ask({ do: 'start' })) as StartReply
    } catch (error) {
      if (!(error instanceof EngineGone)) throw error
      return { ok: false, reason: `唤醒模型加载失败：${error.message}` }
    }
  }

  /** Answers the keyword when this frame completed it, else an empty text. */
  async feed(samples: Float32Array): Promise<string> {
    const { engine, spell } = this
    if (!engine || !spell) return ''
    try {
      const keyword = (await engine.ask({ do: 'feed', samples })) as string
      return spell === this.spell ? keyword : ''
    } catch (error) {
      if (spell === this.spell) throw error
      return ''
    }
  }

  stop(): void {
    this.spell = undefined
    // An engine that can't answer any more is not listening either.
    this.engine?.ask({ do: 'stop' }).catch(() => {})
  }

  end(): void {
    this.spell = undefined
    this.engine?.end()
  }
}
