/**
 * Many a pupil double clicks everything. What the first press opens, closes or moves may put another button under the
 * second one, which must not be pressed by it.
 */
const controlAt = ({ target }: Event): Element | null =>
  target instanceof Element ? target.closest('button, a, [role], [data-act]') : null

/** A control that was drawn anew in its old place is still the same. */
const nameOf = (control: Element | null) => control?.getAttribute('data-act') ?? control?.textContent

export function installDoublePress(): void {
  let first: Element | null = null
  let name: ReturnType<typeof nameOf>
  let strayed = false
  const press = (event: MouseEvent) => {
    const control = controlAt(event)
    strayed = event.detail > 1 && control !== first && nameOf(control) !== name
    if (event.detail > 1) return
    first = control
    name = nameOf(control)
  }
  const click = (event: MouseEvent) => {
    // Keys press a button too, with no count.
    if (!strayed || !event.detail) return
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('mousedown', press, true)
  window.addEventListener('click', click, true)
}
