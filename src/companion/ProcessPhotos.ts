/** The photos that a running session takes of the work, one in each interval, and how far they show the pupil to be. */
import { MAX_COMPANION_SHOTS } from '../../common/assignment/shots'
import type { Assignment, CompanionShot } from '../../common/records/assignment'
import { bridge } from '../bridge'
import { companionShotIntervalMs } from '../assignment/sessionLimits'
import type { CompanionRecords } from './records'
import { expectedShotCount, insertCompanionShot, isSameShot } from './rules'

export class ProcessPhotos {
  /** How many photos the session has had its time for; a deleted one isn't taken again. */
  #due = 0
  #taking = false
  #running = true

  constructor(
    private readonly records: CompanionRecords,
    private readonly assignment: () => Assignment,
    /** Answers a data URL; none while there is no picture. */
    private readonly take: () => Promise<string | undefined>,
    private readonly onProgress: (shot: CompanionShot) => void,
  ) {}

  /** What is still on its way when the session ends is dropped. */
  end(): void {
    this.#running = false
  }

  async tick(now: number): Promise<void> {
    const due = expectedShotCount(this.assignment().companion, now, companionShotIntervalMs())
    if (this.#taking || due <= this.#due) return
    this.#taking = true
    try {
      const picture = await this.take()
      const name = picture && (await bridge.saveImage(picture))
      if (!name || !this.#running) return
      // What was missed without a camera isn't made up for.
      this.#due = due
      const shot: CompanionShot = { name, at: Date.now() }
      const { id, companion, companionShots } = this.assignment()
      const shots = [...(companion?.shots ?? []), shot].slice(-MAX_COMPANION_SHOTS)
      this.records.write(id, {
        companion: companion && { ...companion, shots },
        companionShots: insertCompanionShot(companionShots, shot),
      })
      if (shots.length % 2 === 0) void this.#readProgress(shot)
    } catch {
      // The next tick tries again.
    } finally {
      this.#taking = false
    }
  }

  async #readProgress(shot: CompanionShot): Promise<void> {
    const progress = (await bridge.companionProgress(shot.name).catch(() => '')).trim()
    if (!progress || !this.#running) return
    const read = (shots: CompanionShot[] = []) =>
      shots.map((one) => (isSameShot(one, shot) ? { ...one, progress } : one))
    const { id, companion, companionShots } = this.assignment()
    this.records.write(id, {
      companion: companion && { ...companion, shots: read(companion.shots) },
      companionShots: read(companionShots),
    })
    this.onProgress({ ...shot, progress })
  }
}
