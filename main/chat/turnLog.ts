/*
 * Times one chat turn and puts its milestones into words. The constructor logs the start;
 * `thought` and `word` may be called for every piece of a stream but log just the first. `failed`
 * and `ended` return their line to the caller instead of logging it.
 */
import { imagesKB, logLine } from '../base/log'
import { seconds } from '../dialogue/streamed'
import type { Turn, TurnPlan } from '../dialogue/turnPlan'

/** What the log tells about one turn: which model served it, and where its time went. */
export class TurnLog {
  private readonly started = Date.now()
  private firstThought = 0
  private firstWord = 0
  private readonly images: string
  /**
   * Set from outside when the service names its reason; empty until then.
   */
  finish = ''

  constructor(
    private readonly plan: TurnPlan,
    { text, images }: Turn,
    earlier: number,
  ) {
    this.images = `image=${images.length}张/${imagesKB(images)}KB`
    const { model, usual, switched, maxTokens, kind } = plan
    const instead = switched ? `(判题档，原 ${usual})` : ''
    logLine(
      'chat',
      `开始 model=${model}${instead} maxTokens=${maxTokens} 档=${kind} ${this.images} ` +
        `历史=${earlier}条 文本="${text.slice(0, 24)}"`,
    )
  }

  thought(): void {
    // 0 means that no reasoning has arrived yet.
    if (this.firstThought) return
    this.firstThought = Date.now()
    const after = seconds(this.firstThought - this.started)
    logLine('chat', `首思 ${after}s model=${this.plan.usual}（思考中，正文未开始）`)
  }

  word(): void {
    if (this.firstWord) return
    this.firstWord = Date.now()
    const after = seconds(this.firstWord - this.started)
    const thinking = this.firstThought ? ` 思考耗时=${seconds(this.firstWord - this.firstThought)}s` : ''
    logLine('chat', `首字 ${after}s model=${this.plan.usual} ${this.images}${thinking}`)
  }

  failed(characters: number, message: string): string {
    // Stays 0 when no word came, instead of turning into a large negative time.
    const first = this.firstWord && this.firstWord - this.started
    return `失败 ${Date.now() - this.started}ms 首字=${first}ms 字数=${characters} err=${message}`
  }

  ended(characters: number, looped: boolean): string {
    // A cut loop goes first, because an aborted call may end without a reason, which would read as
    // "unknown".
    const finish = looped ? 'repeat(打转已掐断)' : this.finish || 'unknown'
    const { maxTokens, usual } = this.plan
    const took = seconds(Date.now() - this.started)
    return `结束 总耗时=${took}s 字数=${characters} finish=${finish} maxTokens=${maxTokens} model=${usual}`
  }
}
