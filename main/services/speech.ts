import type { SpeechServices } from './connectionTest'

const missing = () => Promise.reject(new Error('这一版应用还没有装语音服务'))

/** The two speech calls that the connection test makes. */
export let speech: SpeechServices = { synthesize: missing, transcribe: missing }

/** The voice feature hands its calls in here, since the foundation knows no feature. */
export function provideSpeech(services: SpeechServices): void {
  speech = services
}
