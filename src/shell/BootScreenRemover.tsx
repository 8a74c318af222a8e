import { useEffect } from 'react'

/** Takes the boot screen away once the first real frame is there, so that no empty one shows in between. */
export function BootScreenRemover() {
  useEffect(() => document.getElementById('boot')?.remove(), [])
  return null
}
