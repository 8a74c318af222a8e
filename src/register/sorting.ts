/** A stack of photos that becomes several assignments: sorted by the recognition, corrected by the pupil. */
import { createStore } from 'zustand'
import { isRecognised } from '../../common/assignment/recognised'
import { resolveAutoExec } from '../../common/assignment/types'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { jobErrorText } from '../window/requestError'
import { settingsThere } from '../window/settings'
import { createAssignmentsFromGroups } from '../assignment/save'
import { bridge, canUse, plainMessage } from '../bridge'
import { currentDay } from '../assignment/day'
import { fallbackPhotoGroup, inParts, replacePhoto, withoutPhoto, type Sorted } from './photoList'

/** Photos that can't be opened are in no assignment, which nobody would notice. */
function leftOut(photos: readonly string[], groups: readonly ClassifiedGroup[]): string {
  const sorted = new Set(groups.flatMap(({ imageIndexes }) => imageIndexes))
  const left = photos.flatMap((_, at) => (sorted.has(at) ? [] : [at + 1]))
  return left.length > 0 ? `第 ${left.join('、')} 张照片打不开，没有放进下面的作业里。换一张再登记吧。` : ''
}

let sortings = 0

export class Sorting {
  readonly state
  /** As they are when the photos come in; the pupil may look at other days before he registers them. */
  readonly #autoExec = settingsThere().then((settings) => resolveAutoExec(undefined, settings))
  readonly day = currentDay()
  #begun = false
  #waits = true
  /** What the recognition has found so far. */
  #found: readonly ClassifiedGroup[] = []

  /** With a type, all assignments get it; else the recognition tells. */
  constructor(
    photos: readonly string[],
    private readonly type: string,
  ) {
    this.state = createStore(() => ({
      ...({ photos, groups: [] } as Sorted),
      reading: true,
      /** How many photos the recognition has looked at. */
      seen: 0,
      /** A homework has more photos than one assignment holds. */
      isParted: false,
      warning: '',
      /** The recognition has failed and may be asked again. */
      unread: false,
      saving: false,
    }))
  }

  /** Has the photos recognised, once. */
  async begin(): Promise<void> {
    if (this.#begun) return
    this.#begun = true
    await this.#read()
  }

  async readAgain(): Promise<void> {
    if (this.state.getState().reading) return
    this.#waits = true
    this.#found = []
    this.state.setState({ groups: [], reading: true, seen: 0, warning: '', unread: false })
    await this.#read()
  }

  async #read(): Promise<void> {
    const { photos } = this.state.getState()
    const reqId = `sort${++sortings}`
    const unsubscribe = bridge.onPhotosSorted((from, groups, seen) => {
      if (from !== reqId || !this.#waits) return
      this.#found = groups
      this.state.setState({ seen })
    })
    try {
      if (!canUse('classifyPhotos')) throw new Error('当前环境不支持照片识别')
      const groups = await bridge.classifyPhotos([...photos], { reqId })
      if (groups.length > 0 && !groups.some(isRecognised)) throw new Error('没能认出照片里是什么作业')
      this.#take(groups)
    } catch (error) {
      const rest = this.type ? '已退化为手动填写科目' : '已退化为手动填写'
      this.#take(this.#foundSoFar(), `${jobErrorText(plainMessage(error))}（${rest}）`)
    } finally {
      unsubscribe()
    }
  }

  #take(found: readonly ClassifiedGroup[], warning = ''): void {
    if (!this.#waits) return
    this.#waits = false
    const { photos } = this.state.getState()
    const { type } = this
    const unnamed = (places: number[]) => fallbackPhotoGroup(places, type || undefined)
    const named = found.flatMap((group) => (isRecognised(group) ? group : unnamed(group.imageIndexes)))
    const groups = named.length > 0 ? named : unnamed([...photos.keys()])
    const parts = inParts(type ? groups.map((group) => ({ ...group, type, isDone: false })) : groups)
    this.state.setState({
      groups: parts,
      isParted: parts.length > groups.length,
      warning: warning || leftOut(photos, groups),
      unread: warning !== '',
      reading: false,
    })
  }

  /** The pupil names the photos himself instead of waiting. */
  skipReading(): void {
    this.#take(this.#foundSoFar())
  }

  /** What was found before the recognition ended early needn't be named again, and the other photos are together. */
  #foundSoFar(): ClassifiedGroup[] {
    const { photos, seen } = this.state.getState()
    const rest = [...photos.keys()].slice(seen)
    return [...this.#found, ...fallbackPhotoGroup(rest, this.type || undefined)]
  }

  change(index: number, change: Partial<ClassifiedGroup>): void {
    this.state.setState(({ groups }) => ({
      groups: groups.map((group, at) => (at === index ? { ...group, ...change } : group)),
    }))
  }

  drop(index: number): void {
    this.state.setState(({ groups }) => ({ groups: groups.filter((_, at) => at !== index) }))
  }

  removePhoto(index: number): void {
    this.state.setState((sorted) => withoutPhoto(sorted, index))
  }

  /** Puts an edited version in the place of a photo once it is stored. */
  async replacePhoto(index: number, edited: Promise<string | undefined>): Promise<void> {
    const name = this.state.getState().photos[index]
    try {
      const next = await edited
      if (name && next)
        this.state.setState(({ photos }) => ({
          photos: replacePhoto(photos, index, name, next),
          warning: '',
        }))
    } catch (error) {
      this.state.setState({ warning: plainMessage(error) })
    }
  }

  /** Answers whether all are registered; those that aren't stay here. */
  async confirm(): Promise<boolean> {
    const { photos, groups, saving } = this.state.getState()
    if (saving || groups.length === 0 || !groups.every(({ subject }) => subject.trim())) return false
    this.state.setState({ saving: true })
    const left = await createAssignmentsFromGroups(photos, groups, await this.#autoExec, this.day)
    this.state.setState({ saving: false, groups: left })
    return left.length === 0
  }
}
