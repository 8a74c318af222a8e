/**
 * The frame may send no form off, so its browser tells the page of no attempt. Quizzes and lists are answered by that:
 * their `submit` handlers run, and nothing is ever sent.
 */

const FIELDS =
  'input:not([type=button], [type=reset], [type=checkbox], [type=radio], [type=range], [type=hidden])'
const isSubmitter = (element: Element): element is HTMLButtonElement =>
  element.matches('button, input') && /^(?:submit|image)$/.test((element as HTMLButtonElement).type)

const submit = (form: HTMLFormElement, submitter: HTMLButtonElement | null = null) => {
  if (!form.isConnected || submitter?.disabled || (submitter && submitter.form !== form)) return
  if (!form.noValidate && !submitter?.formNoValidate && !form.reportValidity()) return
  const event = new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter })
  if (form.dispatchEvent(event) && (submitter?.formMethod || form.method) === 'dialog')
    form.closest('dialog')?.close(submitter?.value)
}

if (parent !== window) {
  // Before the page hears of the press, since it may keep it to itself; and after, since it may refuse it.
  const after = (event: Event, act: () => void) => setTimeout(() => event.defaultPrevented || act())
  window.addEventListener(
    'click',
    (event) => {
      const button = (event.target as Element).closest?.('button, input')
      if (button && isSubmitter(button) && button.form) {
        const { form } = button
        after(event, () => submit(form, button))
      }
    },
    true,
  )
  // The browser presses the first button for whoever presses Enter, if there is one.
  window.addEventListener(
    'keydown',
    (event) => {
      const field = event.target
      if (event.key !== 'Enter' || event.isComposing || !(field instanceof HTMLInputElement) || !field.form)
        return
      const { form } = field
      const elements = [...form.elements]
      if (elements.some(isSubmitter) || elements.filter((element) => element.matches(FIELDS)).length !== 1)
        return
      after(event, () => submit(form))
    },
    true,
  )
  HTMLFormElement.prototype.requestSubmit = function (this: HTMLFormElement, submitter) {
    submit(this, submitter as HTMLButtonElement)
  }
}
