/** Tells the card how much height the page needs, whenever that changes. */

let last = -1
const measure = () => {
  const root = document.documentElement
  const body = document.body
  // A page lower than its frame has the frame's height as scroll height; the card could then never shrink again.
  const overflows = root.scrollHeight > root.clientHeight
  // Scroll heights are rounded, and a lost half pixel is enough for a scroll bar.
  const own = Math.ceil(root.getBoundingClientRect().height)
  const content = Math.max(own, overflows ? root.scrollHeight : 0, body?.scrollHeight ?? 0)
  // Without room for a scroll bar at the lower edge there would soon be one at the side too.
  return content + Math.max(0, innerHeight - root.clientHeight)
}
/** A scroll bar at the side makes pictures smaller, so that the frame would keep just the height that needs it. */
const withoutBar = () => {
  const { style } = document.documentElement
  const before = style.overflowY
  style.overflowY = 'hidden'
  try {
    return measure()
  } finally {
    style.overflowY = before
  }
}
const report = () => {
  try {
    const height = withoutBar()
    if (height === last) return
    last = height
    parent.postMessage({ __veskoPreviewHeight: height }, '*')
  } catch {
    // The card keeps the height that it has.
  }
}
report()
setTimeout(report, 60)
setTimeout(report, 300)
window.addEventListener('load', report)
// In the height that it asked for a page still keeps the bar that it had before, until it is laid out without one.
window.addEventListener('resize', report)
new ResizeObserver(report).observe(document.documentElement)
