import { create } from 'zustand'

const SHOWN_MS = 4000

/** The one line that the window shows for a moment; a new one replaces it. */
export const useToast = create<{ text: string | null }>(() => ({ text: null }))

let timer: ReturnType<typeof setTimeout> | undefined

export function showToast(text: string): void {
  clearTimeout(timer)
  useToast.setState({ text })
  timer = setTimeout(hideToast, SHOWN_MS)
}

function hideToast(): void {
  clearTimeout(timer)
  useToast.setState({ text: null })
}
