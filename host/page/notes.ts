// What the main process must know of a page without the page's doing: place and focus of its window, right-clicks
// and special keys.
import { KEY_CHANNEL, type Click, type Key, type Place } from './names'
import { settings } from './settings'
import { ask, send } from './socket'

declare const screen: Screen & { availLeft: number; availTop: number }

let last = ''

/** Moving a window raises no event in its page, so every message first brings its place up to date. */
export function notePlace(): void {
  const focused = document.hasFocus()
  const facts = `${screenX},${screenY},${outerWidth},${outerHeight},${focused}`
  if (facts === last) return
  last = facts
  const { availLeft, availTop, availWidth: width, availHeight: height } = screen
  const place: Place = { x: screenX, y: screenY, room: { x: availLeft, y: availTop, width, height }, focused }
  send({ kind: 'note', name: 'place' }, place)
}

function noteTitle(): void {
  if (document.title) send({ kind: 'note', name: 'title' }, document.title)
}

function watchTitle(): void {
  noteTitle()
  new MutationObserver(noteTitle).observe(document.head, {
    childList: true,
    characterData: true,
    subtree: true,
  })
}

const EDITABLE_INPUTS = /^(text|search|url|tel|email|password|number|date|datetime-local|month|week|time)$/

function isEditable(element: Element | null): boolean {
  if (element instanceof HTMLInputElement) {
    return EDITABLE_INPUTS.test(element.type) && !element.readOnly && !element.disabled
  }
  if (element instanceof HTMLTextAreaElement) return !element.readOnly && !element.disabled
  return element instanceof HTMLElement && element.isContentEditable
}

function selectedText(element: Element | null): string {
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    if (element.type === 'password' || element.selectionStart === null) return ''
    return element.value.slice(element.selectionStart, element.selectionEnd ?? undefined)
  }
  return getSelection()?.toString() ?? ''
}

const mediaOf = (element: Element | null): Click['mediaType'] => {
  if (element instanceof HTMLImageElement) return 'image'
  if (element instanceof HTMLVideoElement) return 'video'
  return element instanceof HTMLAudioElement ? 'audio' : 'none'
}

function noteClick(event: MouseEvent): void {
  if (event.defaultPrevented) return
  // The browser's own menu must not open; the application shows one of its own, or none.
  event.preventDefault()
  const element = event.composedPath().find((node) => node instanceof Element) ?? null
  const editable = isEditable(element)
  const selection = selectedText(element)
  const can = (command: string) => document.queryCommandEnabled(command)
  const media = mediaOf(element)
  const click: Click = {
    x: event.clientX,
    y: event.clientY,
    isEditable: editable,
    selectionText: selection,
    linkURL: element?.closest('a')?.href ?? '',
    srcURL: media === 'none' ? '' : (element as HTMLImageElement | HTMLMediaElement).currentSrc,
    mediaType: media,
    editFlags: {
      canUndo: editable && can('undo'),
      canRedo: editable && can('redo'),
      canCut: editable && selection !== '',
      canCopy: selection !== '',
      canPaste: editable,
      canDelete: editable && selection !== '',
      canSelectAll: true,
      canEditRichly: editable && element instanceof HTMLElement && element.isContentEditable,
    },
  }
  send({ kind: 'note', name: 'click' }, click)
}

/** Only keys that no text is typed with are asked about: the page has to wait for the answer. */
const isSpecial = (event: KeyboardEvent): boolean =>
  /^F\d+$/.test(event.key) ||
  (event.key.length === 1 && (event.ctrlKey || event.metaKey) && !event.isComposing)

let keysWatched = false
export function watchKeys(): void {
  keysWatched = true
}

function noteKey(event: KeyboardEvent): void {
  if (!keysWatched || !event.isTrusted || !isSpecial(event)) return
  const held = { shift: event.shiftKey, control: event.ctrlKey, alt: event.altKey, meta: event.metaKey }
  const key: Key = {
    type: 'keyDown',
    key: event.key,
    code: event.code,
    isAutoRepeat: event.repeat,
    isComposing: event.isComposing,
    ...held,
    location: event.location,
    modifiers: Object.entries(held).flatMap(([name, down]) => (down ? [name] : [])),
  }
  if (ask(KEY_CHANNEL, [key]) !== true) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

export function startNotes(): void {
  for (const type of ['focus', 'blur', 'resize']) addEventListener(type, notePlace)
  addEventListener('contextmenu', noteClick)
  addEventListener('keydown', noteKey, true)
  // The browser tells of a click on the close button only by asking whether the page may go.
  if (settings().seen) addEventListener('beforeunload', (event) => event.preventDefault())
  addEventListener('DOMContentLoaded', watchTitle, { once: true })
  notePlace()
}
