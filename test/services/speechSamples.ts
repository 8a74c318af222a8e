// What the stand-in speech service says and understands when no script tells it.

const SYLLABLE = 0.19
const PAUSE = 0.28
/** A pentatonic scale: any order of its notes sounds well. */
const SCALE = [261.63, 293.66, 329.63, 392, 440, 523.25]

/** Sounds a text as soft notes, one for each character, with a pause at each mark and `quiet` seconds at the end. A mono WAV. */
export function speak(text: string, quiet = 0, rate = 24_000): Buffer {
  const notes = [...text].map((character) => (/[\p{L}\p{N}]/u.test(character) ? character : ''))
  const startOf: number[] = []
  let seconds = 0.05
  for (const note of notes) {
    startOf.push(seconds)
    seconds += note ? SYLLABLE : PAUSE
  }
  const samples = new Float32Array(Math.ceil((seconds + 0.5 + quiet) * rate))
  notes.forEach((note, i) => {
    if (!note) return
    const pitch = SCALE[note.codePointAt(0)! % SCALE.length]!
    const start = Math.round(startOf[i]! * rate)
    // Each note rings on quietly under the next one.
    for (let n = 0; n < 0.5 * rate; n++) {
      const t = n / rate
      const level = Math.min(1, t / 0.025) * Math.exp(-t * 9) * Math.min(1, (0.5 - t) / 0.05)
      const wave = (harmonic: number) => Math.sin(2 * Math.PI * pitch * harmonic * t)
      samples[start + n]! += 0.22 * level * (wave(1) + 0.25 * wave(2) + 0.08 * wave(3))
    }
  })
  const pcm = Buffer.alloc(samples.length * 2)
  samples.forEach((value, i) => pcm.writeInt16LE(Math.round(value * 32_767), i * 2))
  return Buffer.concat([wavHeader(pcm.length, rate), pcm])
}

function wavHeader(size: number, rate: number): Buffer {
  const header = Buffer.from('RIFF____WAVEfmt ____________________data____', 'latin1')
  header.writeUInt32LE(36 + size, 4)
  header.writeUInt32LE(16, 16)
  header.writeUInt32LE(0x0001_0001, 20) // PCM, one channel
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 2, 28)
  header.writeUInt32LE(0x0010_0002, 32) // 2 bytes a sample, 16 bits
  header.writeUInt32LE(size, 40)
  return header
}

/** What a pupil may say. */
const SENTENCES = [
  '这道题我不太会，能给我一点提示吗？',
  '我算出来是十二，对不对？',
  '为什么这里要先算括号里面的？',
  '我想再听一遍刚才那一步。',
  '好的，我明白了，我们做下一题吧。',
]

/** Says them one after the other. */
export function pupilSpeaks(): () => string {
  let turn = 0
  return () => SENTENCES[turn++ % SENTENCES.length]!
}

/** Loud enough to be a voice rather than a quiet room. */
function isVoice(pcm: Buffer): boolean {
  let sum = 0
  for (let at = 0; at + 1 < pcm.length; at += 2) sum += pcm.readInt16LE(at) ** 2
  return Math.sqrt(sum / Math.max(1, pcm.length / 2)) > 300
}

/** Understands something in every recording that is not silent. */
export function hearRecording(pcm: Buffer, rate: number, next = pupilSpeaks()): string {
  const step = Math.max(2, Math.floor(rate / 10) * 2)
  for (let at = 0; at < pcm.length; at += step) if (isVoice(pcm.subarray(at, at + step))) return next()
  return ''
}

const CHARACTERS_PER_SECOND = 5
const END_OF_SENTENCE = 0.8

interface Utterance {
  text: string
  start_time: number
  end_time: number
  definite: boolean
}

/** Understands one sentence after the other, a few characters a second, as long as there is a voice. */
export class LiveListener {
  private readonly utterances: Utterance[] = []
  private sentence = ''
  private seconds = 0
  private voiced = 0
  private silent = 0

  constructor(private readonly next = pupilSpeaks()) {}

  /** Hears the next samples, 16 kHz; an empty piece is the end. */
  hear(pcm: Buffer = Buffer.alloc(1)): { text: string; utterances: Utterance[] } {
    const length = Math.floor(pcm.length / 2) / 16_000
    this.seconds += length
    const voice = isVoice(pcm)
    this.silent = voice ? 0 : this.silent + length
    if (voice) this.listen(length)
    if (pcm.length === 0 || this.silent > END_OF_SENTENCE) this.complete()
    return { text: this.utterances.map(({ text }) => text).join(''), utterances: this.utterances }
  }

  private listen(length: number): void {
    let current = this.utterances.at(-1)
    if (!current || current.definite) {
      this.sentence = this.next()
      this.voiced = 0
      current = { text: '', start_time: (this.seconds - length) * 1000, end_time: 0, definite: false }
      this.utterances.push(current)
    }
    this.voiced += length
    current.text = this.sentence.slice(0, Math.ceil(this.voiced * CHARACTERS_PER_SECOND))
    current.end_time = this.seconds * 1000
  }

  private complete(): void {
    const current = this.utterances.at(-1)
    if (!current || current.definite) return
    current.text = this.sentence
    current.definite = true
  }
}
