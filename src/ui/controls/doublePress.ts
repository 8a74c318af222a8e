import { pressesOf } from './single'

/**
 * Many a pupil double clicks everything. What the first press opens, closes or moves may put another button under the
 * second one, which must not be pressed by it. (For a button that ends what it began there is `single`.)
 */
export function installDoublePress(): void {
  /**
   * What a press does, as far as the pupil can tell: 通话 and 结束通话 are two, and so are ticking and unticking, whichever
   * box it is: a finger that ticks one after the other is quick.
   */
  const nameOf = (control: Element | null): string => {
    if (!control) return ''
    const field = control instanceof HTMLLabelElement ? control.control : control
    if (field instanceof HTMLInputElement && field.type === 'checkbox') return String(field.checked)
    const act = control.getAttribute('data-act')
    if (act && !control.matches('button')) return act
    const states = [
      'data-act',
      'aria-label',
      'aria-pressed',
      'aria-expanded',
      'aria-selected',
      'aria-checked',
    ].map((name) => control.getAttribute(name))
    return [...states, control.matches('[open] > summary'), control.textContent].join('\n')
  }
  const controlAt = ({ target }: Event) => {
    const control =
      target instanceof Element ? target.closest('button, a, label, summary, [role], [data-act]') : null
    return {
      control,
      name: nameOf(control),
      dialog: control?.closest('[role=dialog]'),
    }
  }

  let first: ReturnType<typeof controlAt> | undefined
  let strayed = false
  const press = (event: MouseEvent) => {
    const now = controlAt(event)
    // A control that was drawn anew in its old place is still the same, but neither its namesake in another dialog nor
    // what has got another name meanwhile, as 发送 becomes 终止.
    const same = now.name === first?.name && (now.control === first?.control || now.dialog === first?.dialog)
    const again = pressesOf(event) > 1
    strayed = again && !same
    if (!again) first = now
    // Nor does it mark the word that came to lie there.
    if (strayed) event.preventDefault()
  }
  const click = (event: MouseEvent) => {
    // Keys press a button too, with no count.
    if (!strayed || !event.detail) return
    event.preventDefault()
    event.stopPropagation()
  }
  // A key that is still held down would press whatever button gets the focus when its window has closed.
  const held = (event: KeyboardEvent) => {
    const pressed = event.target instanceof Element && event.target.closest('button, a, summary')
    if (event.repeat && event.key === 'Enter' && pressed) event.preventDefault()
  }
  window.addEventListener('keydown', held, true)
  window.addEventListener('mousedown', press, true)
  window.addEventListener('click', click, true)
  // The head of a window that was just opened would make it fill the screen.
  window.addEventListener('dblclick', click, true)
}
