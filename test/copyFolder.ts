import { cpSync } from 'node:fs'

/** With a filter: without one, Node's copying ends the whole process on Windows where a path has Chinese in it. */
export const copyFolder = (from: string, to: string) =>
  cpSync(from, to, { recursive: true, filter: () => true })
