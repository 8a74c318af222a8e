const START = 2166136261

/** The 32-bit FNV-1a hash of a text's UTF-16 code units; with another `seed`, another one. */
export function fnv1a(text: string, seed = 0): number {
  let hash = START ^ seed
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619)
  return hash >>> 0
}
