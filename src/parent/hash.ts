const OFFSET = 2166136261
const PRIME = 16777619

/** A short mark of a text (32-bit FNV-1a), to see whether it is still the one that was sent. */
export function hashText36(text: string): string {
  let hash = OFFSET
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), PRIME)
  return (hash >>> 0).toString(36)
}
