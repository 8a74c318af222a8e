import { bridge } from '../../bridge'
import { StreamedReply } from '../../conversation/StreamedReply'

/** What a check asks the model; nothing of it goes on once nobody follows the check. */
export class CheckRequests {
  readonly #open = new Set<StreamedReply>()

  async ask(prompt: string, role: string, photos: readonly string[] = []): Promise<string> {
    const request = new StreamedReply('kb', { kind: 'mchk-' })
    this.#open.add(request)
    try {
      const reply = await request.follow((id) => bridge.askWrongMaster(id, prompt, role, [...photos]))
      // Silence is no judgement.
      if (!reply.trim()) throw new Error('这次没有收到回答')
      return reply
    } finally {
      this.#open.delete(request)
    }
  }

  stop(): void {
    for (const request of this.#open) request.stop()
  }
}
