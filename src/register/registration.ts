/** One homework on its way into the day: from its photos, or from a text that is written by talking. */
import { createStore } from 'zustand'
import { capPhotos } from '../assignment/display'
import { currentDictionary } from '../assignment/dictionary'
import { inferReciteSubjectTitle } from '../assignment/reciteTitle'
import { registerAssignment } from '../assignment/save'
import { jobErrorText } from '../window/requestError'
import { bridge, canUse, plainMessage } from '../bridge'
import { appendVoiceTurn, type VoiceTurn } from '../voice/voiceEdit'
import { replacePhoto } from './photoList'
import { typeInWords } from './typeInWords'

export type Way = 'photo' | 'ai'
type Field = 'subject' | 'title' | 'type'
type Turn = { role: 'user' | 'assistant'; text: string }

const NOTHING = '请先上传作业照片，或到「方式2：让AI生成作业内容」写好作业内容。'
const HISTORY_KEPT = 8
const HISTORY_SENT = 6
/** What the voice says about itself that the pupil must see to go on. */
const VOICE_TROUBLE = /没听清|打不开|失败|占用|听不见/

const nothingSaid = { tape: [] as readonly VoiceTurn[], lastSaid: '', notice: '', writing: false }

export class Registration {
  readonly state

  readonly #touched = new Set<Field>()
  /** Counts the recognitions; only the answer of the latest one is used. */
  #readings = 0
  /** Counts up whenever the conversation ends, so that a late answer changes nothing any more. */
  #talk = 0
  #history: Turn[] = []
  #waiting: string[] = []

  constructor(
    private readonly given = '',
    way: Way = 'photo',
  ) {
    this.state = createStore(() => ({
      way,
      subject: '',
      title: '',
      type: given,
      photos: [] as readonly string[],
      content: '',
      asDone: false,
      /** The photos are being recognised. */
      reading: false,
      /** The last recognition found nothing. */
      unread: false,
      /** What went wrong with a photo. */
      error: '',
      submitError: '',
      submitting: false,
      ...nothingSaid,
    }))
  }

  get #now() {
    return this.state.getState()
  }

  get hasWork(): boolean {
    return this.#now.photos.length > 0 || this.#now.content.trim() !== ''
  }

  /** What the pupil chose himself stays when a recognition answers. */
  set(field: Field, value: string): void {
    this.#touched.add(field)
    this.state.setState({ [field]: value })
  }

  setDone(asDone: boolean): void {
    this.state.setState({ asDone })
  }

  setContent(content: string): void {
    this.state.setState({ content, submitError: '' })
  }

  /** The ways exclude each other, so what the other one holds is dropped. */
  switchWay(way: Way): void {
    this.stopReading()
    this.endTalk()
    this.state.setState({
      way,
      ...(way === 'ai' ? { photos: [] } : { content: '' }),
      ...nothingSaid,
      unread: false,
      error: '',
      submitError: '',
    })
  }

  addPhotos(names: readonly string[]): void {
    const { photos } = this.#now
    const accepted = capPhotos(photos, names)
    if (accepted.length === 0) return
    this.state.setState({ photos: [...photos, ...accepted], submitError: '' })
    void this.readPhotos()
  }

  removePhoto(index: number): void {
    const photos = this.#now.photos.filter((_, at) => at !== index)
    this.state.setState({ photos, submitError: '' })
    if (photos.length === 0) this.stopReading()
  }

  /** Puts an edited version in the place of a photo once it is stored. */
  async replacePhoto(index: number, edited: Promise<string | undefined>): Promise<void> {
    const name = this.#now.photos[index]
    try {
      const next = await edited
      if (name && next)
        this.state.setState(({ photos }) => ({ photos: replacePhoto(photos, index, name, next), error: '' }))
    } catch (error) {
      this.state.setState({ error: plainMessage(error) })
    }
  }

  /** Takes subject, title and type from the photos where the pupil hasn't chosen them. */
  async readPhotos(): Promise<void> {
    const { photos } = this.#now
    if (photos.length === 0 || !canUse('classifyPhotos')) return
    const reading = ++this.#readings
    this.state.setState({ reading: true, unread: false, error: '' })
    const groups = await bridge.classifyPhotos([...photos]).catch(() => [])
    if (reading !== this.#readings) return
    const found = groups[0]
    const fill = (field: Field) =>
      found?.[field] && !this.#touched.has(field) ? { [field]: found[field] } : {}
    this.state.setState({
      ...fill('subject'),
      ...fill('title'),
      ...fill('type'),
      reading: false,
      unread: !found,
    })
  }

  /** The pupil fills the fields in himself instead of waiting. */
  stopReading(): void {
    this.#readings++
    this.state.setState({ reading: false })
  }

  heard(notice: string): void {
    this.state.setState(({ tape }) => ({
      notice,
      tape: VOICE_TROUBLE.test(notice) ? appendVoiceTurn(tape, 'ai', notice) : tape,
    }))
  }

  beginCall(): void {
    this.#history = []
    this.endCall()
  }

  /** The instruction that is being carried out still counts, those behind it don't. */
  endCall(): void {
    this.#waiting = []
    this.state.setState({ notice: '' })
  }

  /** Nobody waits for an answer that is still on its way. */
  endTalk(): void {
    this.#talk++
    this.beginCall()
    this.state.setState({ writing: false })
  }

  /** Changes the content as the pupil says; `answer` gets each reply to read it out. */
  async instruct(said: string, answer: (reply: string) => void): Promise<void> {
    const instruction = said.trim()
    if (!instruction) return
    this.state.setState(({ tape }) => ({
      lastSaid: instruction,
      tape: appendVoiceTurn(tape, 'me', instruction),
    }))
    this.#waiting.push(instruction)
    if (this.#now.writing) return
    const talk = this.#talk
    this.state.setState({ writing: true })
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      const reply = await this.#write(next, talk)
      if (talk !== this.#talk) return
      if (reply) answer(reply)
    }
    this.state.setState({ writing: false })
  }

  /** Answers what the model says to it; nothing when it failed. */
  async #write(instruction: string, talk: number): Promise<string | undefined> {
    const { content } = this.#now
    try {
      const result = await bridge.reciteAiEdit({
        text: content,
        instruction,
        history: this.#history.slice(-HISTORY_SENT),
      })
      if (talk !== this.#talk) return undefined
      const reply = result.reply.trim() || '按你说的整理好了。'
      this.setContent(result.text || content || instruction)
      this.#nameByContent(instruction)
      this.state.setState(({ tape }) => ({ notice: reply, tape: appendVoiceTurn(tape, 'ai', reply) }))
      this.#history = [
        ...this.#history,
        { role: 'user' as const, text: instruction },
        { role: 'assistant' as const, text: reply },
      ].slice(-HISTORY_KEPT)
      return reply
    } catch (error) {
      if (talk !== this.#talk) return undefined
      const notice = `没改成：${jobErrorText(plainMessage(error))}，作业内容没动。`
      this.state.setState(({ tape }) => ({ notice, tape: appendVoiceTurn(tape, 'ai', notice) }))
      return undefined
    }
  }

  /** What the pupil hasn't filled in himself follows the text, which may have been misheard at first. */
  #nameByContent(said = ''): void {
    const { content } = this.#now
    const type = this.#typeBy(said, content)
    const own = (field: 'subject' | 'title') => (this.#touched.has(field) ? this.#now[field] : '')
    const typed = { subject: own('subject'), title: own('title') }
    const { subjects } = currentDictionary()
    this.state.setState({ type, ...inferReciteSubjectTitle(content, type === 'recite', typed, subjects) })
  }

  /** What was said last tells the type unless the pupil chose one; a text may be the poem itself. */
  #typeBy(said: string, text: string): string {
    const { type } = this.#now
    if (type && (this.given || this.#touched.has('type'))) return type
    const { types } = currentDictionary()
    return typeInWords(said, types) || type || typeInWords(text.trim().split('\n')[0] ?? '', types)
  }

  /** Answers whether the homework is registered; until then everything stays as it is. */
  async submit(): Promise<boolean> {
    const { reading, writing, submitting, photos } = this.#now
    if (reading || writing || submitting) return false
    const content = this.#now.content.trim()
    if (!content && photos.length === 0) {
      this.state.setState({ submitError: NOTHING })
      return false
    }
    this.state.setState({ submitting: true, submitError: '' })
    if (content) this.#nameByContent()
    const { subject, title, type, asDone } = this.#now
    const registered = await registerAssignment({
      subject,
      title,
      type: type || this.#typeBy('', title) || currentDictionary().types[0]?.id || 'paper',
      content,
      description: '',
      images: [...photos],
      asDone,
    })
    this.state.setState({ submitting: false })
    return registered
  }
}
