/*
 * Keeps handed-in files in the `uploads` folder under names made from their content; the caller
 * must remember the answered name to find one again.
 */
import { extensionOf, isStored, readStored, storeByContent, storedPath } from './stored'

/** Stores a file that the pupil hands in, once by its content. */
export async function saveUpload(name: string, data: Uint8Array): Promise<{ name: string; size: number }> {
  const extension = extensionOf(name)
  // `Essay.PDF` gives `pdf`; a missing, long or unusual ending gives `bin`.
  const usable = /^[a-z0-9]{1,8}$/.test(extension) ? extension : 'bin'
  return { name: await storeByContent('uploads', data, usable), size: data.length }
}

export const readUploadBytes = (name: string): Buffer<ArrayBuffer> => readStored('uploads', name)
export const uploadPath = (name: string): string => storedPath('uploads', name)
export const uploadExists = (name: string): boolean => isStored('uploads', name)
