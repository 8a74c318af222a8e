// Draws a native menu where there is none: over the page, out of reach of its styles and scripts.
import { send } from './socket'

export type MenuEntry = { id: number; label: string; enabled: boolean; separator: boolean; checked: boolean }
export type MenuRequest = { x: number; y: number; entries: MenuEntry[] }

const STYLE = `
  :host { all: initial; position: fixed; inset: auto; margin: 0; padding: 4px; border: 1px solid #b8b8b8;
    border-radius: 6px; background: #fff; box-shadow: 0 4px 16px #0003; font: 13px/1 system-ui, sans-serif; }
  button { all: unset; display: block; box-sizing: border-box; min-width: 140px; width: 100%; padding: 8px 16px;
    border-radius: 4px; color: #1c1c1c; cursor: default; }
  button:disabled { color: #9a9a9a; }
  button:not(:disabled):hover { background: #e6efee; }
  hr { margin: 4px 8px; border: 0; border-top: 1px solid #dedede; }`

/**
 * Closes the menu that is open, and does nothing when there is none, so callers needn't check. At
 * most one menu is open at a time.
 */
let close = () => {}

export function showMenu({ x, y, entries }: MenuRequest): void {
  close()
  const host = document.createElement('div')
  // The browser doesn't close a `manual` popover by itself; the listeners below do.
  host.popover = 'manual'
  const root = host.attachShadow({ mode: 'closed' })
  root.append(Object.assign(document.createElement('style'), { textContent: STYLE }))
  for (const entry of entries) root.append(entry.separator ? document.createElement('hr') : item(entry))
  document.documentElement.append(host)
  host.showPopover()
  // The box has a size only once it is shown, so it is measured here and moved afterwards.
  const box = host.getBoundingClientRect()
  // Keeps 4 pixels free at the far edge: with x 950, a window 1000 wide and a box of 150, left
  // becomes 846. If the box is wider than the window, 0 wins and its start stays visible.
  host.style.left = `${Math.max(0, Math.min(x, innerWidth - box.width - 4))}px`
  host.style.top = `${Math.max(0, Math.min(y, innerHeight - box.height - 4))}px`

  const ending = new AbortController()
  const outside = { capture: true, signal: ending.signal }
  // One abort takes off all listeners that carry the signal. Resetting `close` makes further calls
  // harmless.
  close = () => {
    ending.abort()
    host.remove()
    close = () => {}
  }
  // The field that the command is for must keep the focus and its selection.
  host.addEventListener('mousedown', (event) => event.preventDefault())
  // Seen from outside the shadow root, a press on an entry has the host as its target, so it
  // leaves the menu open for the click that follows.
  addEventListener('mousedown', (event) => event.target !== host && close(), outside)
  addEventListener('blur', () => close(), outside)
  addEventListener('wheel', () => close(), outside)
  addEventListener(
    'keydown',
    (event) => {
      // Every key closes the menu, but only Escape is kept from the page.
      close()
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    outside,
  )
}

function item({ id, label, enabled, checked }: MenuEntry): HTMLButtonElement {
  const button = document.createElement('button')
  button.textContent = checked ? `✓ ${label}` : label
  button.disabled = !enabled
  button.onclick = () => {
    // Only a chosen entry is reported; a menu closed in another way sends nothing.
    close()
    send({ kind: 'note', name: 'menu' }, id)
  }
  return button
}
