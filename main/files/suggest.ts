import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'

/** A file name that every system takes, from a title that a page made up. */
export function cleanName(name: unknown, fallback: string): string {
  return String(name || fallback).replace(/[\\/:*?"<>|]/g, '_')
}

/** Where a save dialog starts: the file in the given folder of the user, or among the downloads. */
export function startPath(folder: 'pictures' | 'documents', name: string): string {
  let dir = ''
  try {
    dir = app.getPath(folder)
  } catch {
    // The system may know no such folder.
  }
  return path.join(dir && fs.existsSync(dir) ? dir : app.getPath('downloads'), name)
}
