/** A frame takes the height of its page. A game that makes its canvas as high as the window would grow with it for ever. */

if (parent !== window && !('fills' in document.documentElement.dataset)) {
  let width = innerWidth
  window.addEventListener('resize', (event) => {
    if (event.isTrusted && innerWidth === width) event.stopImmediatePropagation()
    width = innerWidth
  })
}
