/** Counts what a pupil reads aloud of a text, reports it, and celebrates when it is enough. */
import { createStore } from 'zustand'
import { countNumeral } from '../../common/text/numerals'
import { countSpokenChars, READ_ALOUD_PASS_COVER, readAloudCoverage } from '../assignment/readAloud'
import { READ_ALOUD_STARS } from '../assignment/starRules'
import { noteStarChime, playDing } from '../ui/cues'
import { ReadingListener } from '../voice/ReadingListener'
import type { VoiceSurface } from '../voice/VoiceSurface'

const STAR_TEXT = `已朗读${READ_ALOUD_PASS_COVER * 100}%以上，获得${countNumeral(READ_ALOUD_STARS)}颗星`

interface Reading {
  sourceText: string
  /** What was recognised since the last report, and whether the whole passes now. */
  onCommit: (chars: number, passed: boolean, text: string) => void
}

export class ReadAloudRun {
  readonly state
  readonly listener: ReadingListener
  #reading: Reading
  #passed: boolean

  constructor(reading: Reading, initial: { text: string; chars: number }) {
    this.#reading = reading
    this.#passed = readAloudCoverage(reading.sourceText, initial.chars).pass
    this.state = createStore(() => ({
      total: initial.chars,
      hint: '',
      /** Stars earned while the panel is open. */
      flights: 0,
    }))
    this.listener = new ReadingListener(
      {
        onHeard: (text) => this.state.setState(({ total }) => ({ total: total + countSpokenChars(text) })),
        onEnd: (text, silent) => this.#report(text, silent),
      },
      initial.text,
    )
  }

  update(reading: Reading): void {
    this.#reading = reading
  }

  /** Listens on a surface from now on; answers the function that ends it, which reports without a sound. */
  attach(surface: VoiceSurface): () => void {
    const detach = this.listener.attach(surface)
    const starting = setTimeout(() => this.start())
    return () => {
      clearTimeout(starting)
      detach()
    }
  }

  start(): void {
    this.state.setState({ hint: '' })
    this.listener.start()
  }

  #report(text: string, silent: boolean): void {
    const chars = countSpokenChars(text)
    if (chars === 0) return
    const { pass } = readAloudCoverage(this.#reading.sourceText, this.state.getState().total)
    const first = pass && !this.#passed
    this.#passed ||= pass
    if (!silent) {
      this.state.setState(({ flights }) => ({
        hint: pass ? STAR_TEXT : '',
        flights: flights + (first ? 1 : 0),
      }))
      if (first) {
        noteStarChime()
        playDing()
      }
    }
    this.#reading.onCommit(chars, pass, text)
  }
}
