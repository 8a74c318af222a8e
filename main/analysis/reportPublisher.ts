import { countCompleteSections, lecturePublishable } from '../../common/lecture/growing'
import { joinPages, namedPages } from '../../common/lecture/joinPages'
import { parseLectureNav } from '../../common/lecture/report'
import type { AssignmentPatch } from '../../common/records/assignment'
import { stampAfter } from '../../common/time/stampAfter'
import { errorText, logLine } from '../base/log'
import type { JobContext } from '../jobs/runner'
import { patchAssignment } from '../store/assignments'
import { MISSING_REPORT } from './boardWriter'
import { emptyBoard } from './emptyBoard'

/** Without a further section, a version must have grown by so much to be worth a write. */
const PUBLISH_STEP = 700

/**
 * Brings the report to the board while its pages come in: always whole, in the order of the pages, and never an older
 * version after a newer one.
 */
export class ReportPublisher {
  /** Versions published before the final one. */
  count = 0
  /** When the pupil could see the first one. */
  shownAt = 0
  private readonly pages: string[] = []
  private readonly dropped = new Set<number>()
  private last = { text: '', sections: 0 }
  private tail: Promise<void> = Promise.resolve()

  constructor(
    private readonly assignmentId: string,
    private readonly ctx: Pick<JobContext, 'block' | 'signal'>,
    /** Whether it is shown before it is finished. */
    private readonly grows: boolean,
  ) {}

  /** The pages that are there so far. */
  get text(): string {
    return joinPages(this.left)
  }

  /** The same one by one. */
  get named(): string[] {
    return namedPages(this.left)
  }

  private get left(): string[] {
    // Places that are still open count too.
    const pages = Array.from(this.pages, (page: string | undefined) => page ?? '')
    return pages.filter((_, at) => !this.dropped.has(at))
  }

  /** Takes a page over without showing it before the next version. */
  hold(page: number, html: string): void {
    this.pages[page] = html
  }

  put(page: number, html: string): void {
    this.hold(page, html)
    this.tail = this.tail
      .then(() => this.publish())
      .catch((error: unknown) => logLine('analysis', `讲评没能先行上屏：${errorText(error)}`))
  }

  /** Leaves out a page whose photo has gone. */
  drop(page: number): void {
    this.dropped.add(page)
  }

  /**
   * Stores the final version after all others, which photos it covers, and the assignment's own lists of mistakes; false
   * when the assignment has gone.
   */
  async finish(report: string, lecturePhotos: string[], lists: AssignmentPatch): Promise<boolean> {
    await this.tail
    return this.store(report, lecturePhotos, lists)
  }

  private async publish(): Promise<void> {
    // A page that comes in after the end of its job belongs to nobody.
    if (this.ctx.signal.aborted || !this.grows) return
    const text = lecturePublishable(this.text)
    const sections = countCompleteSections(text)
    const { last } = this
    if (text === last.text) return
    if (sections === last.sections && text.length - last.text.length < PUBLISH_STEP) return
    this.last = { text, sections }
    this.count++
    // No page counts as checked before the end, which may never come.
    await this.store(text, [])
  }

  private async store(
    report: string,
    lecturePhotos: string[],
    lists: AssignmentPatch = {},
  ): Promise<boolean> {
    const lectureNav = parseLectureNav(report)
    this.shownAt ||= Date.now()
    const stored = await patchAssignment(this.assignmentId, ({ board = emptyBoard() }) => ({
      ...lists,
      board: {
        ...board,
        lectureReport: report,
        lectureNav,
        // Whatever was made from an earlier report explains that one.
        lectureReportAt: stampAfter(
          ...Object.values(board.tutorScripts ?? {}).map((one) => one?.generatedAt),
        ),
        lecturePhotos,
        missingBlocks: (board.missingBlocks ?? []).filter((block) => block !== MISSING_REPORT),
      },
    }))
    if (stored) this.ctx.block('作后检查')
    return stored !== null
  }
}
