import styles from './Tooltip.module.css'

/**
 * Shows the `title` of a button that the keyboard reaches. The browser itself shows titles under the pointer but leaves
 * out those who don't use one.
 */
export function installTooltips() {
  const bubble = document.createElement('div')
  bubble.className = styles.tooltip ?? ''
  bubble.popover = 'manual'
  bubble.setAttribute('aria-hidden', 'true')

  document.addEventListener('focusin', ({ target }) => {
    const button =
      target instanceof Element ? target.closest<HTMLElement>('button[title]:focus-visible') : null
    // A title that repeats the button's own words says nothing new.
    if (!button?.title || button.title === button.textContent) return
    bubble.textContent = button.title
    document.body.append(bubble)
    bubble.showPopover()
    const at = button.getBoundingClientRect()
    const { width, height } = bubble.getBoundingClientRect()
    const left = Math.min(Math.max(8, at.left + (at.width - width) / 2), innerWidth - width - 8)
    const below = at.bottom + 8
    const top = below + height > innerHeight - 8 ? at.top - height - 8 : below
    Object.assign(bubble.style, { left: `${Math.round(left)}px`, top: `${Math.round(top)}px` })
  })
  for (const type of ['focusout', 'pointerdown', 'keydown', 'scroll', 'wheel']) {
    document.addEventListener(type, () => bubble.remove(), true)
  }
}
