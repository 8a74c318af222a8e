/** What reads text aloud brings the typesetter along, which the first start does without: it comes when somebody speaks. */
import type { toSpeechText } from './speechText'

interface Reader {
  toSpeechText: typeof toSpeechText
}

let reader: Reader | undefined

export const loadedReader = (): Reader | undefined => reader

export const loadReader = async (): Promise<Reader> => (reader ??= await import('./speechText'))
