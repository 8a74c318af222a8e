/**
 * What the companion writes on an assignment. This window is the only one that writes these fields, so what it wrote
 * last holds over every copy that was read in the meantime, and a write that fails is tried again with the next.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Assignment } from '../../common/records/assignment'
import { applyAssignmentPatch, isDeleted } from '../assignment/actions'

type Kept = Pick<Assignment, 'companion' | 'companionLog' | 'companionShots' | 'companionChat' | 'practice'>

const RETRY_MS = 15_000
const RETRIES = 8

export class CompanionRecords {
  readonly state = createStore<Readonly<Record<string, Partial<Kept>>>>(() => ({}))
  /** Fields that are still to be stored, by assignment. */
  readonly #waiting = new Map<string, Partial<Kept>>()
  readonly #sending = new Map<string, Promise<void>>()
  readonly #gone = new Set<string>()
  /** The assignment was deleted: whatever runs on it has to end. */
  onGone: (id: string) => void = () => {}

  /** The assignment with what was written on it here. */
  of(assignment: Assignment): Assignment {
    return { ...assignment, ...this.state.getState()[assignment.id] }
  }

  write(id: string, fields: Partial<Kept>): void {
    this.state.setState((all) => ({ [id]: { ...all[id], ...fields } }))
    if (this.#gone.has(id)) return
    this.#waiting.set(id, { ...this.#waiting.get(id), ...fields })
    this.#send(id)
  }

  /** Answers whether everything is stored, after another try where it wasn't. */
  async save(): Promise<boolean> {
    for (const id of this.#waiting.keys()) this.#send(id)
    await Promise.all(this.#sending.values())
    return this.#waiting.size === 0
  }

  lose(id: string): void {
    this.#gone.add(id)
    this.#waiting.delete(id)
    this.onGone(id)
  }

  #send(id: string, tries = 0): void {
    if (this.#sending.has(id)) return
    const sending = this.#sendNow(id, tries).finally(() => this.#sending.delete(id))
    this.#sending.set(id, sending)
  }

  async #sendNow(id: string, tries: number): Promise<void> {
    for (let fields; (fields = this.#waiting.get(id));) {
      this.#waiting.delete(id)
      if (await applyAssignmentPatch(id, fields)) continue
      if (await isDeleted(id)) {
        this.lose(id)
        break
      }
      this.#waiting.set(id, { ...fields, ...this.#waiting.get(id) })
      if (tries < RETRIES) setTimeout(() => this.#send(id, tries + 1), RETRY_MS)
      break
    }
  }
}

export const companionRecords = new CompanionRecords()

/** The assignment with what the companion wrote on it, as components show it. */
export function useCompanionRecord(assignment: Assignment): Assignment {
  const own = useStore(companionRecords.state, (all) => all[assignment.id])
  return useMemo(() => ({ ...assignment, ...own }), [assignment, own])
}
