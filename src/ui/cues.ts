/** The page's short sounds, made of tones. Where there is no audio output they are simply silent. */

const LEVEL = 0.16
const SILENT = 0.0001
const STAR_GAP_MS = 2500

let output: { context: AudioContext; master: GainNode } | undefined

function audioCueContext(): AudioContext | undefined {
  try {
    if (!output) {
      const context = new AudioContext()
      const master = context.createGain()
      master.gain.value = LEVEL
      master.connect(context.destination)
      output = { context, master }
    }
    if (output.context.state === 'suspended') output.context.resume().catch(() => {})
    return output.context
  } catch {
    return undefined
  }
}

type Tone = {
  hz: number
  wave: OscillatorType
  peak: number
  /** Seconds: from when on, how long the sound rises, fades and lasts. */
  at?: number
  rise: number
  fade: number
  end: number
}

function sound({ hz, wave, peak, at = 0, rise, fade, end }: Tone): void {
  const context = audioCueContext()
  if (!context || !output) return
  try {
    const start = context.currentTime + at
    const oscillator = context.createOscillator()
    const gain = context.createGain()
    oscillator.type = wave
    oscillator.frequency.value = hz
    gain.gain.setValueAtTime(SILENT, start)
    gain.gain.exponentialRampToValueAtTime(Math.max(0.0002, peak), start + rise)
    gain.gain.exponentialRampToValueAtTime(SILENT, start + fade)
    oscillator.connect(gain).connect(output.master)
    oscillator.start(start)
    oscillator.stop(start + end)
  } catch {
    // A sound is never worth an error.
  }
}

const playTone = (hz: number, seconds: number, wave: OscillatorType, peak: number): void =>
  sound({ hz, wave, peak, rise: 0.008, fade: seconds, end: seconds + 0.02 })

const tickHz = (progress: number): number => 880 - Math.min(0.4, Math.max(0, progress)) * 320

export const playProgressTick = (progress = 0): void => playTone(tickHz(progress), 0.035, 'square', 0.55)

const notes = (all: readonly number[], shape: Pick<Tone, 'peak' | 'rise' | 'fade' | 'end'>) =>
  all.forEach((hz, index) => sound({ hz, wave: 'triangle', at: index * 0.11, ...shape }))

export function playChime(): void {
  stopProgressTicks()
  notes([523.25, 659.25, 783.99], { peak: 0.7, rise: 0.02, fade: 0.26, end: 0.28 })
}

export const playDing = (): void => notes([659.25, 987.77], { peak: 0.62, rise: 0.018, fade: 0.3, end: 0.32 })

let nextTick: ReturnType<typeof setTimeout> | undefined
let lastTick: ReturnType<typeof setTimeout> | undefined

function stopProgressTicks(): void {
  clearTimeout(nextTick)
  clearTimeout(lastTick)
}

/** Ticks that grow slower and deeper over the duration; answers the function that stops them. */
export function startProgressTicks(duration: number): () => void {
  stopProgressTicks()
  const start = performance.now()
  const tick = () => {
    const progress = Math.min(1, (performance.now() - start) / duration)
    playProgressTick(progress)
    if (progress < 1) nextTick = setTimeout(tick, 90 + progress * 210)
  }
  tick()
  lastTick = setTimeout(stopProgressTicks, duration)
  return stopProgressTicks
}

let lastStar = -Infinity

export function noteStarChime(): void {
  lastStar = performance.now()
}

/** One chime for a star that several screens celebrate at once; answers whether it sounded. */
export function playStarChime(): boolean {
  if (performance.now() - lastStar < STAR_GAP_MS) return false
  noteStarChime()
  playDing()
  return true
}
