/**
 * Follows links to a place of the same page. The browser resolves them against the page around the frame, and would go
 * there instead.
 */
export function followAnchors(): void {
  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element && event.target.closest('a[href^="#"]')
    if (!link || event.defaultPrevented) return
    event.preventDefault()
    const name = link.getAttribute('href')!.slice(1)
    let decoded = name
    try {
      decoded = decodeURIComponent(name)
    } catch {
      // The name holds a percent sign of its own.
    }
    const place = document.getElementById(decoded) ?? document.getElementsByName(decoded)[0]
    ;(place ?? document.body).scrollIntoView({ behavior: 'smooth' })
  })
}
