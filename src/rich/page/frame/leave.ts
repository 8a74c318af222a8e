/** Tells the card that the pupil pressed Escape: while the page has the focus, nobody outside hears of its keys. */

window.addEventListener('keydown', (event) => {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
  parent.postMessage({ __veskoPreviewLeave: true }, '*')
})
