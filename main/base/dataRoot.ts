import path from 'node:path'
import { app } from 'electron'

let root = ''

/** The folder that belongs to the machine, shared by all local users. */
export function machineRoot(): string {
  return app.getPath('userData')
}

/** Fixes the current user's folder, once, before anything reads or writes. A blank one means the machine's. */
export function setDataRoot(dir: string): void {
  root = dir.trim()
}

/** The current user's folder; every store builds its paths on it at the moment of use. */
function dataRoot(): string {
  return root || machineRoot()
}

export const inDataRoot = (...parts: string[]): string => path.join(dataRoot(), ...parts)
