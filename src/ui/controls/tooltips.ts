import styles from './Tooltip.module.css'

const DELAY = 450
/** Moving on to a neighbour soon after shows its tooltip at once. */
const WARM = 300

const buttonAt = (event: Event) =>
  event.target instanceof Element ? event.target.closest<HTMLElement>('button[title]:not([title=""])') : null

/**
 * Shows the `title` of every button in the page's own look, for the keyboard focus too. The attribute stays where
 * it is, so screens only write `title`.
 */
export function installTooltips() {
  const bubble = document.createElement('div')
  bubble.className = styles.tooltip ?? ''
  bubble.popover = 'manual'
  bubble.setAttribute('aria-hidden', 'true')
  const cover = document.createElement('span')
  cover.className = styles.cover ?? ''
  cover.title = ''

  let timer = 0
  let hiddenAt = -Infinity

  function hide() {
    clearTimeout(timer)
    if (bubble.isConnected) hiddenAt = performance.now()
    bubble.remove()
  }
  function showAt(button: HTMLElement) {
    if (!button.isConnected) return
    bubble.textContent = button.title
    document.body.append(bubble)
    bubble.showPopover()
    const at = button.getBoundingClientRect()
    const { width, height } = bubble.getBoundingClientRect()
    const left = Math.min(Math.max(8, at.left + (at.width - width) / 2), innerWidth - width - 8)
    const below = at.bottom + 8
    const top = below + height > innerHeight - 8 ? at.top - height - 8 : below
    Object.assign(bubble.style, { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` })
  }
  function showSoon(button: HTMLElement) {
    hide()
    timer = window.setTimeout(() => showAt(button), performance.now() - hiddenAt < WARM ? 0 : DELAY)
  }

  // The cover stays until the pointer leaves: taking it away under a press would lose the click.
  let hovered: HTMLElement | null = null
  document.addEventListener('pointerover', (event) => {
    const button = event.pointerType === 'touch' ? null : buttonAt(event)
    if (button === hovered) return
    hovered = button
    if (button) {
      button.append(cover)
      showSoon(button)
    } else {
      cover.remove()
      hide()
    }
  })
  document.documentElement.addEventListener('pointerleave', () => {
    hovered = null
    cover.remove()
    hide()
  })
  document.addEventListener('focusin', (event) => {
    const button = buttonAt(event)
    if (button?.matches(':focus-visible')) showSoon(button)
  })
  for (const type of ['focusout', 'pointerdown', 'keydown', 'scroll', 'wheel']) {
    document.addEventListener(type, hide, true)
  }
}
