import { DEGEN_CHECK_EVERY_CHARS, degenerateLiveHit, type TrimResult } from '../../common/text/loops'
import { logLine } from '../base/log'

/** Follows a reply while it streams and notices when the model starts to repeat itself. */
export class LoopWatch {
  text = ''
  /** What is worth keeping, once the reply has started to loop. */
  hit: TrimResult | null = null
  private tested = 0

  /** Takes the next piece and answers whether it still belongs to a sound reply. */
  accepts(piece: string): boolean {
    this.text += piece
    // Not at every piece: a long reply arrives in hundreds of them, and each test reads the whole text.
    if (this.text.length - this.tested < DEGEN_CHECK_EVERY_CHARS) return true
    this.tested = this.text.length
    this.hit = degenerateLiveHit(this.text)
    if (!this.hit) return true
    const { period, dropped } = this.hit
    const found = `模型开始原地打转（周期 ${period}，已重复 ${dropped} 行）`
    logLine('chat', `⚠ ${found}→ 主动终止本轮，只把已生成的部分交给学生`)
    return false
  }
}
