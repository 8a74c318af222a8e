/**
 * Follows links to a place of the same page, and no others: the frame would leave for them and show an error in place of
 * the page.
 */

document.addEventListener('click', (event) => {
  const link = event.target instanceof Element && event.target.closest('a[href], area[href]')
  const address = link && link.getAttribute('href')!
  if (!address || event.defaultPrevented || /^\s*javascript:/i.test(address)) return
  event.preventDefault()
  if (!address.startsWith('#')) return
  const name = address.slice(1)
  let decoded = name
  try {
    decoded = decodeURIComponent(name)
  } catch {
    // The name holds a percent sign of its own.
  }
  const place = document.getElementById(decoded) ?? document.getElementsByName(decoded)[0]
  ;(place ?? document.body).scrollIntoView({ behavior: 'smooth' })
})
