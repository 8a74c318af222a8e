import { setImmediate as nextTurn } from 'node:timers/promises'
import { isLineWaiting, linesDone } from './inLine'

interface Save {
  owner: object
  write: () => Promise<void>
  forget: () => void
}

/** Those that have something to do. */
const busy = new Set<Saves>()

/**
 * Writing a large file takes the disk a moment, in which nobody should have to wait for the main process. So changes are
 * made in memory at once and written one after the other meanwhile; whoever made one learns of its success once the disk
 * has it. They reach the disk in the order in which they were made, as if each had waited for the one before.
 */
export class Saves {
  private steps: Promise<unknown> = Promise.resolve()
  /** The steps that haven't ended. */
  private left = 0
  /** Begun or not, those that haven't ended. */
  private readonly waiting: Save[] = []
  private begun: Save | undefined
  private latest: Promise<void> = Promise.resolve()
  /** Why those of a moment ago were given up. */
  private failure: unknown

  /** Lets a step work on the files when no write does. */
  inTurn(step: () => Promise<void>): Promise<void> {
    this.left++
    busy.add(this)
    const done = this.steps.then(step).finally(() => {
      if (--this.left === 0) busy.delete(this)
    })
    this.steps = done.catch(() => undefined)
    return done
  }

  /** Ends when no step is left of those that wait now. */
  ended(): Promise<unknown> {
    return this.steps
  }

  /**
   * Has `write` bring the owner's latest state to the disk. Changes in a row share one write. When it fails, every
   * change made since rests on something that was never stored, so all of them fail and their owners `forget` them.
   */
  add(owner: object, write: () => Promise<void>, forget: () => void): void {
    const last = this.waiting.at(-1)
    if (last && last !== this.begun && last.owner === owner) {
      last.write = write
      return
    }
    const save = { owner, write, forget }
    this.waiting.push(save)
    this.latest = this.inTurn(() => this.carryOut(save))
    this.latest.catch(() => undefined)
  }

  private async carryOut(save: Save): Promise<void> {
    // Others that are about to change the same file come along.
    await nextTurn()
    if (this.waiting[0] !== save) throw this.failure
    this.begun = save
    try {
      await save.write()
      this.waiting.shift()
    } catch (error) {
      this.failure = error
      for (const { forget } of this.waiting.splice(0)) forget()
      throw error
    }
  }

  /** Ends when every change made until now is on the disk; fails when one isn't. */
  saved(): Promise<void> {
    return this.waiting.length > 0 ? this.latest : Promise.resolve()
  }
}

/** Also while a change still waits for its turn. */
export const isSaving = (): boolean => busy.size > 0 || isLineWaiting()

/** Does something at a moment when every change is on the disk and nobody works on the files. */
export async function whenSaved<T>(work: () => T): Promise<T> {
  while (isSaving()) await Promise.allSettled([linesDone(), ...[...busy].map((saves) => saves.ended())])
  return work()
}
