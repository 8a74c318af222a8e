/**
 * Takes away what a policy can't forbid a page: direct connections to other computers. Frames inside the page would
 * bring them back, so they go too, as do the shadow trees in which nobody would find such a frame.
 */
export function closeDoors(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name)
  Reflect.deleteProperty(Element.prototype, 'attachShadow')
  // These make shadow trees of markup, which nothing else does once the page has begun.
  for (const kind of [Element, ShadowRoot]) Reflect.deleteProperty(kind.prototype, 'setHTMLUnsafe')
  Reflect.deleteProperty(Document, 'parseHTMLUnsafe')
  const write = (...texts: string[]) =>
    document.currentScript?.insertAdjacentHTML('beforebegin', texts.join(''))
  Object.assign(Document.prototype, { write, writeln: write })
  // The page may replace the methods of its elements later on.
  const remove = Function.prototype.call.bind(Element.prototype.remove)
  const all = document.querySelectorAll.bind(document)
  new MutationObserver(() => {
    for (const frame of all('iframe, frame, object, embed')) remove(frame)
  }).observe(document, { childList: true, subtree: true })
}
