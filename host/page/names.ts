// What a page's bridge tells the main process by itself.

import type { Rectangle } from '../screen'

/** `room` is what its screen has for windows. */
export type Place = { x: number; y: number; room: Rectangle; focused: boolean }
export type Click = {
  x: number
  y: number
  isEditable: boolean
  selectionText: string
  linkURL: string
  srcURL: string
  mediaType: 'none' | 'image' | 'audio' | 'video'
  editFlags: Record<string, boolean>
}
export type Key = {
  type: 'keyDown'
  key: string
  code: string
  isAutoRepeat: boolean
  isComposing: boolean
  shift: boolean
  control: boolean
  alt: boolean
  meta: boolean
  location: number
  modifiers: string[]
}

/** Asks whether the application keeps a key for itself. */
export const KEY_CHANNEL = 'host:key'
