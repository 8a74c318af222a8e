import { withoutEcho } from '../voice/echo'
import { meaningOf } from '../voice/meaning'

/** Whether an utterance is nothing but what the system itself is saying. */
export const isEcho = (utterance: string, spoken: string): boolean =>
  meaningOf(withoutEcho(utterance, spoken), { reading: true }) === 'noise'
