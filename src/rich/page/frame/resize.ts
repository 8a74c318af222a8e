/** A game that makes its canvas as high as the window would grow with its own frame for ever. */

import { isAsHighAsPage } from './window'

if (isAsHighAsPage()) {
  let width = innerWidth
  window.addEventListener('resize', (event) => {
    if (event.isTrusted && innerWidth === width) event.stopImmediatePropagation()
    width = innerWidth
  })
}
