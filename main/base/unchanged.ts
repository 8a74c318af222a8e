import { stampLater } from './stamp'

/**
 * Reads a file again only when another one stands under its name, for logs that are counted often and change rarely.
 * The values are shared: whoever gets one never changes it. What is not `lasting` is read again the next time.
 */
export function whileUnchanged<T>(
  read: (file: string) => Promise<T>,
  lasting: (value: T) => boolean = () => true,
) {
  const kept = new Map<string, { stamp: string; value: T }>()
  return async (file: string): Promise<T> => {
    const stamp = await stampLater(file)
    const known = kept.get(file)
    if (stamp && known?.stamp === stamp) return known.value
    const value = await read(file)
    if (stamp && lasting(value)) kept.set(file, { stamp, value })
    else kept.delete(file)
    return value
  }
}
