import { installDoublePress } from '../../../ui/controls/doublePress'

installDoublePress()

/** A page moves the focus within itself. It takes none from the pupil, who may be writing elsewhere. */
const TAKES_FOCUS = ['focus', 'select', 'show', 'showModal', 'showPopover']
if (parent !== window) {
  for (const { prototype } of [HTMLElement, HTMLInputElement, HTMLTextAreaElement, HTMLDialogElement]) {
    const methods = prototype as unknown as Record<string, (...given: unknown[]) => unknown>
    for (const name of TAKES_FOCUS.filter((name) => Object.hasOwn(methods, name))) {
      const own = methods[name]!
      methods[name] = function (this: HTMLElement, ...given) {
        const { inert } = this
        // What is inert is shown all the same.
        this.inert ||= !document.hasFocus()
        try {
          return own.apply(this, given)
        } finally {
          this.inert = inert
        }
      }
    }
  }
  const { focus } = window
  window.focus = () => document.hasFocus() && focus()
}
