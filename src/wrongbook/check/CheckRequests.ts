import { bridge } from '../../bridge'
import { StreamedReply } from '../../conversation/StreamedReply'
import { requestErrorText } from '../../window/requestError'
import { judgementIn, type Judgement } from './questions'

/** What a check asks the model; nothing of it goes on once nobody follows the check. */
export class CheckRequests {
  readonly #open = new Set<StreamedReply>()
  #stops = 0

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

  /**
   * Has an answer judged. A reply that doesn't say how it went, or says both, is asked for once more; without a
   * judgement the verdict is `unjudged`, and the explanation says why.
   */
  async judge(prompt: string, role: string, photos?: readonly string[]): Promise<Judgement> {
    const stops = this.#stops
    try {
      for (let tries = 0; tries < 2 && stops === this.#stops; tries++) {
        const judgement = judgementIn(await this.ask(prompt, role, photos))
        if (judgement && !(judgement.isContrary && tries === 0)) return judgement
      }
      return { verdict: 'unjudged', explain: '老师没说清是不是合格，再答一次就行。' }
    } catch (error) {
      return { verdict: 'unjudged', explain: requestErrorText(error) }
    }
  }

  stop(): void {
    this.#stops++
    for (const request of this.#open) request.stop()
  }
}
