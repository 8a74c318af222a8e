/** Talks a pupil through a script, sentence by sentence, and tells where it is. */
import { createStore } from 'zustand'
import type { TutorScript } from '../../common/records/assignment'
import { showToast } from '../window/toast'
import { bridge } from '../bridge'
import { requestErrorText } from '../window/requestError'
import { getChatSessions } from '../conversation/sessions'
import type { FocusTarget } from '../rich/focusTarget'
import { playClip, type Clip, type PlayClip } from '../voice/clip'
import { dueSound } from '../voice/dueSound'
import { isRefusal, keyToFill } from '../voice/hearing'
import { askTakeover, requestVoice, type Ask } from '../voice/hold'
import { silenceText } from '../voice/silence'
import { fellSilent, startedSpeaking } from '../voice/speaking'
import { toSpeechText } from '../voice/speechText'
import { splitTutorSentences } from './sentences'

/** Where a talk is: segment and sentence, counted from 0. */
type Place = { segment: number; sentence: number }
type Follow = (target: FocusTarget | null) => void

let players = 0

export class TutorPlayer {
  readonly state = createStore<
    Place & { playing: boolean; follow: boolean; over: boolean; heard: Place | null }
  >(() => ({
    segment: 0,
    sentence: 0,
    playing: false,
    follow: true,
    /** It was heard to its end, and stays there. */
    over: false,
    /** The sentence that sounded last; while the next one is on its way, it is still the one in the pupil's ear. */
    heard: null,
  }))
  readonly sentences: readonly string[][]
  readonly #key = `talk:${++players}`
  /** Whoever comes back from a wait and finds another run does nothing more. */
  #run = 0
  #clip: Clip | undefined

  constructor(
    readonly script: TutorScript,
    private readonly onFollow: Follow,
    private readonly devices: { play?: PlayClip; ask?: Ask } = {},
  ) {
    this.sentences = script.segments.map(({ text }) => splitTutorSentences(text ?? ''))
  }

  /** Goes on from where it is, or from another place. */
  async play({ segment, sentence }: Place = this.state.getState()): Promise<void> {
    if (this.state.getState().playing) return
    const run = ++this.#run
    const current = () => run === this.#run
    this.state.setState({ playing: true, over: false, segment, sentence, heard: { segment, sentence } })
    const granted = await requestVoice(this.#key, 'speak', this.devices.ask ?? askTakeover, () => this.stop())
    if (!current()) {
      if (!this.state.getState().playing) this.#giveBack()
      return
    }
    if (!granted) return this.stop()
    startedSpeaking(this)
    for (let at = segment; at < this.sentences.length; at++) {
      const first = at === segment ? sentence : 0
      this.state.setState({ segment: at, sentence: first })
      this.#tell('')
      const sentences = this.sentences[at]!
      for (let i = first; i < sentences.length; i++) {
        this.state.setState({ sentence: i })
        this.#tell(sentences[i]!)
        const spoken = await this.#speak(sentences[i]!, current)
        if (!current()) return
        if (!spoken) return this.stop()
      }
    }
    this.stop()
    this.state.setState({ over: true })
  }

  /** Says the last sentence once more, and goes on from there. */
  again(): void {
    const { heard } = this.state.getState()
    this.stop()
    void this.play(heard ?? undefined)
  }

  /** Falls silent at once and keeps the place. */
  stop(): void {
    this.#run++
    this.#clip?.finish()
    this.#clip = undefined
    this.state.setState({ playing: false })
    this.#giveBack()
  }

  /** The player is gone, and nothing is pointed at any more. */
  end(): void {
    this.stop()
    this.onFollow(null)
  }

  toggleFollow(): void {
    const follow = !this.state.getState().follow
    this.state.setState({ follow })
    if (follow) this.showPlace()
    else this.onFollow(null)
  }

  /** Brings the page to where the talk is, also when it doesn't follow. */
  showPlace(): void {
    const { segment, sentence } = this.state.getState()
    this.onFollow(this.#target(this.sentences[segment]?.[sentence]))
  }

  #tell(sentence: string): void {
    if (this.state.getState().follow) this.onFollow(this.#target(sentence))
  }

  #target(sentence = ''): FocusTarget {
    const { heading, node } = this.script.segments[this.state.getState().segment] ?? {}
    return { heading: heading ?? '', sentence, node: node ?? '' }
  }

  async #speak(sentence: string, current: () => boolean): Promise<boolean> {
    try {
      const words = toSpeechText(sentence)
      if (!words) return true
      const sound = await dueSound(bridge.synthesizeSpeech(words))
      if (!current()) return false
      const { segment, sentence: at } = this.state.getState()
      this.state.setState({ heard: { segment, sentence: at } })
      this.#clip = (this.devices.play ?? playClip)(sound, 1)
      const played = await this.#clip.done
      if (!played && current()) showToast('声音没能放出来，看看音箱或耳机，再按 ▶ 试一次')
      return played
    } catch (error) {
      // Trying again helps only against what may be gone by then.
      const lasts = isRefusal(error) || keyToFill()
      const told = lasts ? silenceText(error) : `这一句没能读出来，按 ▶ 再试一次。${requestErrorText(error)}`
      if (current()) showToast(told)
      return false
    }
  }

  #giveBack(): void {
    fellSilent(this)
    getChatSessions().releaseVoice(this.#key)
  }
}
