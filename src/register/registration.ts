/** One homework on its way into the day: from its photos, or from a text that is written by talking. */
import { jobErrorText } from '../window/requestError'
import { createStore } from 'zustand'
import { capPhotos } from '../assignment/display'
import { isRecognised } from '../../common/assignment/recognised'
import { codeOfTypeId, isRecited } from '../../common/assignment/types'
import { currentDictionary } from '../assignment/dictionary'
import { flowOf } from '../assignment/features'
import { registerAssignment } from '../assignment/save'
import { bridge, canUse, plainMessage } from '../bridge'
import { SpokenEditing } from '../voice/SpokenEditing'
import { replacePhoto } from './photoList'
import { namedIn, nameHomework } from './nameHomework'

export type Way = 'photo' | 'ai'
type Field = 'subject' | 'title' | 'type'

export const AI_WAY = '方式2：让AI生成作业内容'
const NOTHING_SAID = { subject: '', type: '', text: '' }
const NOTHING = `请先上传作业照片，或到「${AI_WAY}」写好作业内容。`

/** What the pupil ticks for homework that is done already, with what follows from it. */
export const doneBoxLabel = (checked: boolean): string =>
  checked ? '该作业已经完成，直接进行作后检查' : '该作业已经完成'

export class Registration {
  readonly state
  /** Writes the content as the pupil says. */
  readonly editing = new SpokenEditing({
    text: () => this.#now.content,
    write: (text, instruction) => {
      this.#hear(instruction, text)
      this.setContent(text)
      this.#nameByContent()
    },
    unchanged: '作业内容没动。',
  })

  /** What the pupil called the text that was written by his words. */
  #said = NOTHING_SAID
  readonly #touched = new Set<Field>()
  /** The names may come from a photo that was taken away since. */
  #outdated = false
  /** A recognition has answered for the photos. */
  #recognised = false
  /** Counts the recognitions; only the answer of the latest one is used. */
  #readings = 0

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
      /** Why, unless the photos themselves told nothing. */
      unreadWhy: '',
      /** What went wrong with a photo. */
      error: '',
      submitError: '',
      submitting: false,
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

  /** Once the pupil has typed, so that he sees the names before he registers them. */
  nameWritten(): void {
    if (this.#now.content.trim() && !this.editing.state.getState().writing) this.#nameByContent()
  }

  /** The ways exclude each other, so what the other one holds is dropped. */
  switchWay(way: Way): void {
    this.stopReading()
    this.editing.clear()
    this.#said = NOTHING_SAID
    this.state.setState({
      way,
      ...(way === 'ai' ? { photos: [] } : { content: '' }),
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
    this.#outdated = true
    if (photos.length === 0) this.stopReading()
    else void this.readPhotos()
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
    let unreadWhy = ''
    const groups = await bridge.classifyPhotos([...photos], { isOne: true }).catch((error: unknown) => {
      unreadWhy = jobErrorText(plainMessage(error))
      return []
    })
    if (reading !== this.#readings) return
    const found = groups.find(isRecognised)
    this.#recognised = !!found
    const unnamed = { subject: '', title: '', type: this.given }
    const fill = (field: Field) => {
      const name = found?.[field] || (this.#outdated ? unnamed[field] : undefined)
      return name === undefined || this.#touched.has(field) ? {} : { [field]: name }
    }
    this.state.setState({
      ...fill('subject'),
      ...fill('title'),
      ...fill('type'),
      reading: false,
      unread: !found,
      unreadWhy,
    })
    this.#outdated = false
  }

  /** The pupil fills the fields in himself instead of waiting. */
  stopReading(): void {
    this.#readings++
    this.state.setState({ reading: false })
  }

  /** The text may say 练习册第25页 where he has said 数学练习册第二十五页. */
  #hear(instruction: string, text: string): void {
    // 不对，是抄词语 may leave the text as it is.
    const isCorrected = /不对|不是|[换改]成/.test(instruction)
    const isSame = text === this.#now.content && !isCorrected
    // 还有语文背古诗 is another homework, which waits.
    if (isSame && /还有|另外/.test(instruction)) return
    // 不是背，是抄写 names what he doesn't mean first.
    const meant = instruction.replace(/不是.+?(?=[，,是])/, '')
    const { subject, type } = namedIn(meant, currentDictionary())
    // 换成辛亥革命的意义 names another text to be learnt by heart.
    const isLearnt = isCorrected && isRecited(this.#said.type) && codeOfTypeId(type) === 'other'
    const before = this.#saidOf(text)
    this.#said = {
      subject: subject || before.subject,
      type: isLearnt ? this.#said.type : (!isSame && type) || before.type,
      text,
    }
  }

  /** It holds until the text is about something else; 只要最后两句 leaves a part of it. */
  #saidOf(text: string): typeof NOTHING_SAID {
    // Pages may be numbered otherwise by now.
    const [before = '', now = ''] = [this.#said.text, text].map((one) => one.replace(/[\d\s]/g, ''))
    const isStill = now.includes(before.slice(0, 3)) || before.includes(now.slice(0, 3))
    return isStill ? this.#said : NOTHING_SAID
  }

  /** What the pupil hasn't filled in himself follows the text, which may have been misheard at first. */
  #nameByContent(): void {
    const { content, subject, title, type } = this.#now
    const chosen = this.given || this.#touched.has('type') ? type : ''
    const name = nameHomework(content, currentDictionary(), chosen, this.#saidOf(content))
    const own = (field: 'subject' | 'title', typed: string) =>
      (this.#touched.has(field) && typed.trim()) || name[field]
    this.state.setState({
      type: name.type,
      subject: own('subject', subject),
      // A text to be learnt is called by its own title.
      title: flowOf(name.type) === 'recite' ? name.title : own('title', title),
    })
  }

  /** Answers whether the homework is registered; until then everything stays as it is. */
  async submit(): Promise<boolean> {
    const { reading, submitting, photos } = this.#now
    if (reading || submitting || this.editing.state.getState().writing) return false
    // Who presses right behind his sentence sees what became of it first.
    if (this.editing.awaitsWords()) return false
    const content = this.#now.content.trim()
    if (!content && photos.length === 0) {
      this.state.setState({ submitError: NOTHING })
      return false
    }
    this.state.setState({ submitting: true, submitError: '' })
    if (content) this.#nameByContent()
    const { subject, title, type, asDone } = this.#now
    const family = currentDictionary()
    const registered = await registerAssignment({
      subject,
      title,
      titleUnread: photos.length > 0 && !this.#recognised && !this.#touched.has('title'),
      // Where nobody could read the photos, the pupil may have called them 背诵《静夜思》.
      type: type || nameHomework(title, family).type || family.types[0]?.id || 'paper',
      content,
      description: '',
      images: [...photos],
      asDone,
    })
    this.state.setState({ submitting: false })
    return registered
  }
}
