/** The three pages about one wrong item while they are being written, with or without a window that shows them. */
import { createStore } from 'zustand'
import type { WrongItem } from '../../../common/records/study'
import { isCutOff } from '../../../common/replies/finish'
import { isRefusal, withoutWrapping } from '../../../common/replies/wrapping'
import { bridge } from '../../bridge'
import { StreamedReply } from '../../conversation/StreamedReply'
import { requestErrorText } from '../../window/requestError'
import { currentItem, showMastery } from '../items'
import { masteryOf, MASTERY_VER, questionHash } from './mastery'
import { buildMasterPrompt, MASTER_ROLES, type MasterPage } from './prompts'

const DELTA_BATCH_MS = 90
export const WRITE_AGAIN = '重新生成'
const NOTHING = `这次没有收到内容，点「${WRITE_AGAIN}」再来一次。`
const UNFINISHED = `这一页没有写完。点「${WRITE_AGAIN}」再来一次。`

export interface MasterPageState {
  text: string
  running: boolean
  error: string
  stopped: boolean
  /** It was asked for, or came from the store: nobody has to ask for it again. */
  tried: boolean
}

const pageOf = (text: string): MasterPageState => ({
  text,
  running: false,
  error: '',
  stopped: false,
  tried: text !== '',
})

export class MasterStudy {
  readonly state
  readonly hash: string
  /** Names the talk about the question. */
  readonly talkHash: string
  /** The request that writes each page now; an older one has no say any more. */
  readonly #requests: Partial<Record<MasterPage, StreamedReply>> = {}
  /** The pages that came to their end. Only these are stored, or half a page would come back as a whole one. */
  readonly #finished: Record<MasterPage, string>
  #storing = 0

  constructor(
    readonly item: WrongItem,
    stem: string,
    /** All of the question; `stem` is what tells it from others. */
    readonly whole: string,
  ) {
    this.hash = questionHash(item, stem)
    this.talkHash = item.mastery?.talkHash || item.mastery?.stemHash || this.hash
    const { solve = '', knowledge = '', drill = '' } = masteryOf(item, stem, whole) ?? {}
    this.#finished = { solve, knowledge, drill }
    this.state = createStore<Record<MasterPage, MasterPageState>>(() => ({
      solve: pageOf(solve),
      knowledge: pageOf(knowledge),
      drill: pageOf(drill),
    }))
  }

  /** The item doesn't have everything yet that was written. */
  get running(): boolean {
    return Object.keys(this.#requests).length > 0 || this.#storing > 0
  }

  /** The pupil looks at a page: the first time, it is written. */
  visit(page: MasterPage): void {
    if (!this.state.getState()[page].tried) void this.write(page)
  }

  async write(page: MasterPage): Promise<void> {
    if (this.#requests[page]) return
    const current = () => this.#requests[page] === reply
    const reply = new StreamedReply('kb', {
      kind: 'wm',
      drawMs: DELTA_BATCH_MS,
      onText: (text) => current() && this.#show(page, { text }),
    })
    this.#requests[page] = reply
    this.#show(page, { ...pageOf(''), running: true, tried: true })
    const end = (change: Partial<MasterPageState>) => {
      delete this.#requests[page]
      this.#show(page, { running: false, ...change })
    }
    try {
      const ask = buildMasterPrompt(page, this.item, this.whole)
      const answer = await reply.follow((id) =>
        bridge.askWrongMaster(id, ask, MASTER_ROLES[page], [], `${this.item.id} ${this.item.question}`),
      )
      if (!current()) return
      const said = answer || reply.text
      const text = page === 'drill' ? said : withoutWrapping(said)
      if (isCutOff(reply.reason)) return end({ text, error: UNFINISHED })
      if (!text.trim() || isRefusal(text)) return end({ error: NOTHING })
      this.#finished[page] = text
      end({ text })
    } catch (error) {
      if (current()) end({ text: reply.text, error: requestErrorText(error) })
      return
    }
    await this.#store()
  }

  stop(page: MasterPage): void {
    const reply = this.#requests[page]
    if (!reply) return
    delete this.#requests[page]
    reply.stop()
    this.#show(page, { running: false, stopped: true, text: reply.text })
  }

  #show(page: MasterPage, change: Partial<MasterPageState>): void {
    this.state.setState((pages) => ({ [page]: { ...pages[page], ...change } }))
  }

  async #store(): Promise<void> {
    const id = currentItem(this.item)?.id
    if (!id) return
    const { hash: stemHash, talkHash } = this
    const mastery = { ...this.#finished, updatedAt: Date.now(), stemHash, talkHash, ver: MASTERY_VER }
    this.#storing++
    try {
      await bridge.setWrongItemMastery(id, mastery)
      showMastery(id, mastery)
    } catch (error) {
      console.warn('[wm] 讲解没能存下来，下次打开会重新生成：', error)
    } finally {
      this.#storing--
    }
  }
}

let studies: MasterStudy[] = []

/** The study of an item that is still being written, or a new one from what is stored. */
export function studyOf(item: WrongItem, stem: string, whole: string): MasterStudy {
  studies = studies.filter(({ running }) => running)
  const hash = questionHash(item, stem)
  const known = studies.find((study) => study.item.id === item.id && study.hash === hash)
  if (known) return known
  const study = new MasterStudy(item, stem, whole)
  studies.push(study)
  return study
}
