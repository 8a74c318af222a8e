import { fnv1a } from '../../common/text/fnv1a'

/** A short mark of a text, to see whether it is still the one that was sent. */
export const hashText36 = (text: string): string => fnv1a(text).toString(36)
