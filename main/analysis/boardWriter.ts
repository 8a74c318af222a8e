import { textChangedAt } from '../../common/assignment/ownText'
import type { Assignment, AssignmentBoard } from '../../common/records/assignment'
import type { JobContext } from '../jobs/runner'
import { patchAssignment } from '../store/assignments'

/** What an analysis writes anew each time; every other member of the board belongs to other jobs. */
const PRODUCED = [
  'summary',
  'knowledgeMap',
  'lessonPlan',
  'previewBrief',
  'practiceMapFlash',
  'practiceMapCloze',
  'practiceMapQuiz',
  'practiceFlash',
  'practiceCloze',
  'practiceQuiz',
  'practiceMap',
  'practicePreview',
] as const
/** Those that the content card compares with the text. */
const OUTLINE = ['knowledgeMap', 'previewBrief'] as const
export type BlockKey = (typeof PRODUCED)[number]

export const MISSING_MAP = '知识图谱'
export const MISSING_REPORT = '讲评报告'

/**
 * Stores the blocks of one analysis as they arrive. It starts from what the board held, so that a block that is
 * not made this time, or fails, stays as it was.
 */
export class BoardWriter {
  /** Set once a request has given a usable block; a summary alone is none. */
  hasNewContent = false
  private readonly blocks: Record<BlockKey, string>
  private readonly made = new Map<BlockKey, number>()
  private readonly half: Set<string>
  private pending = false
  private tail: Promise<void> = Promise.resolve()

  constructor(
    private readonly assignmentId: string,
    board: AssignmentBoard | undefined,
    /** When the text was taken that everything is made from. */
    private readonly textAt: number,
    /** What is to be made. */
    private readonly wanted: readonly BlockKey[],
    private readonly ctx: Pick<JobContext, 'block'>,
  ) {
    this.blocks = Object.fromEntries(PRODUCED.map((key) => [key, board?.[key] ?? ''])) as typeof this.blocks
    this.half = new Set(board?.halfBlocks)
  }

  get(key: BlockKey): string {
    return this.blocks[key]
  }

  /** Those that this run should have made, and that are the earlier ones still. */
  kept({ keptBlocks }: AssignmentBoard): AssignmentBoard {
    const kept = this.wanted.filter((key) => this.blocks[key] && !this.made.has(key))
    return keptBlocks || kept.length > 0 ? { keptBlocks: [...(keptBlocks ?? []), ...kept] } : {}
  }

  /** When the block came that was made this time. */
  madeAt(key: BlockKey): number | undefined {
    return this.made.get(key)
  }

  /** Takes a block over. An empty one leaves the earlier block in place, and so does half of one that was better. */
  put(key: BlockKey, text: string, isHalf = false): void {
    const before = this.blocks[key]
    const isWorse = isHalf && before && (!this.half.has(key) || before.length >= text.length)
    if (!text || isWorse) return
    this.blocks[key] = text
    if (isHalf) this.half.add(key)
    else this.half.delete(key)
    this.made.set(key, Date.now())
    if (key !== 'summary') this.hasNewContent = true
  }

  /** A reply has come, with or without a block. Ends when it is stored; one write may carry several. */
  land(block: string): Promise<void> {
    this.pending = true
    this.tail = this.tail.then(async () => {
      if (!this.pending) return
      this.pending = false
      const stored = await patchAssignment(this.assignmentId, (now) => ({
        board: this.boardOver(now),
      }))
      if (stored) this.ctx.block(block)
    })
    return this.tail
  }

  /** Ends when everything is stored; fails when any write failed, since none came after it. */
  settled(): Promise<void> {
    return this.tail
  }

  private boardOver(now: Assignment): AssignmentBoard {
    const { board: stored = {} } = now
    const reportMissing = stored.missingBlocks?.includes(MISSING_REPORT) && !stored.lectureReport?.trim()
    return {
      ...stored,
      ...this.blocks,
      ...((this.half.size > 0 || stored.halfBlocks) && { halfBlocks: [...this.half] }),
      ...(stored.keptBlocks && {
        keptBlocks: stored.keptBlocks.filter((key) => !this.wanted.some((one) => one === key)),
      }),
      weakPoints: stored.weakPoints ?? [],
      generatedAt: this.isBehind(stored, textChangedAt(now)) ? stored.generatedAt : this.textAt,
      missingBlocks: [
        ...(this.blocks.knowledgeMap ? [] : [MISSING_MAP]),
        ...(reportMissing ? [MISSING_REPORT] : []),
      ],
    }
  }
  /** Whether part of the outline is still one from before the text was changed. */
  private isBehind({ generatedAt }: AssignmentBoard, changedAt: number): boolean {
    const isOld = OUTLINE.some((key) => this.blocks[key] && !this.made.has(key))
    return isOld && !!generatedAt && changedAt > generatedAt
  }
}
