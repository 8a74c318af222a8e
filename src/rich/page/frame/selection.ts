/** Tells the card which text is selected and where it stands. */
import { copyFormulas, selectedText, selectParagraph } from '../../../selection/selectedText'

const AFTER_TOUCH = 140
const AFTER_CHANGE = 340
const MAX_RIGHT = 240
/** As far apart as the presses of a double click may be. */
const DOUBLE = 1000
let touched = false
let timer: ReturnType<typeof setTimeout> | undefined

const selected = () => {
  const selection = getSelection()
  if (!selection?.rangeCount || selection.isCollapsed || !selection.toString().trim()) return null
  const range = selection.getRangeAt(0)
  const { left, top, width, height } = range.getBoundingClientRect()
  if (!width && !height) return null
  const within = range.commonAncestorContainer
  const element = within instanceof Element ? within : within.parentElement
  // A selection inside an editor is editing, not picking.
  if (element?.closest('input, textarea, select, [contenteditable="true"]')) return null
  const text = selectedText(selection)
  return text ? { text, x: left + Math.min(width / 2, MAX_RIGHT), y: top } : null
}
const send = (selection: ReturnType<typeof selected>) =>
  parent.postMessage({ __veskoPreviewSel: selection }, '*')
const report = () => {
  try {
    send(selected())
  } catch {
    send(null)
  }
}
const later = (milliseconds: number) => {
  clearTimeout(timer)
  timer = setTimeout(report, milliseconds)
}

let pressedAt = -DOUBLE
document.addEventListener('mousedown', (event) => {
  // Its first press has closed a dialog above the page: the second one marks no word.
  if (event.detail > 1 && event.timeStamp - pressedAt > DOUBLE) event.preventDefault()
  pressedAt = event.timeStamp
})
document.addEventListener('pointerdown', ({ pointerType, button, shiftKey }) => {
  // Whoever marks the same words anew would drag them instead.
  if (pointerType === 'mouse' && !button && !shiftKey && selected()) getSelection()?.removeAllRanges()
})
document.addEventListener('mouseup', ({ detail }) => {
  const selection = getSelection()
  if (detail === 3 && selection) selectParagraph(selection)
  report()
})
document.addEventListener('keydown', ({ key, isComposing }) => {
  // Else letting the key go would bring back the bar that it closes.
  if (key === 'Escape' && !isComposing && selected()) getSelection()?.removeAllRanges()
})
document.addEventListener('keyup', report)
document.addEventListener('touchstart', () => (touched = true), { capture: true, passive: true })
document.addEventListener('touchend', () => {
  touched = true
  later(AFTER_TOUCH)
})
document.addEventListener('selectionchange', () => {
  if (touched) later(AFTER_CHANGE)
})
window.addEventListener('scroll', () => send(null))
copyFormulas()
