/** Tells the card how much height the page needs, whenever that changes. */
export function reportHeight(): void {
  let last = -1
  const measure = () => {
    const root = document.documentElement
    const body = document.body
    // A page lower than its frame has the frame's height as scroll height; the card could then never shrink again.
    const overflows = root.scrollHeight > root.clientHeight
    const content = Math.max(overflows ? root.scrollHeight : root.offsetHeight, body?.scrollHeight ?? 0)
    // Without room for a scroll bar at the lower edge there would soon be one at the side too.
    return content + Math.max(0, innerHeight - root.clientHeight)
  }
  const report = () => {
    try {
      const height = measure()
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
  new ResizeObserver(report).observe(document.documentElement)
}
