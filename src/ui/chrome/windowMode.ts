import { createContext, useContext, useState } from 'react'

export type WindowMode = 'normal' | 'full' | 'min'
export type Rect = { x: number; y: number; w: number; h: number }

/** A new number brings the window around back into sight. */
export const CallsContext = createContext(0)

type Common = {
  mode: WindowMode
  isFull: boolean
  isMin: boolean
  /** Leaves the minimised mode. */
  restore: () => void
  /** Minimises; from the minimised mode, restores. */
  toggleMin: () => void
}
export type WindowModeState = Common & { toggleFull: () => void }
type FloatModeState = Common & {
  toggleMax: () => void
  /** Comes back into sight as it first opened. */
  reopen: () => void
  /** Remembers the panel's place and size; counts only in the normal mode. */
  leaveNormal: (rect: Rect) => void
  /** The last one remembered. */
  normalRect: Rect | null
}

/** The window mode of a modal dialog. A dialog minimised from full screen comes back in full screen. */
export function useModalWindowMode(initial: 'normal' | 'full' = 'normal'): WindowModeState {
  const [full, setFull] = useState(initial === 'full')
  const [isMin, setMin] = useState(false)
  const calls = useContext(CallsContext)
  const [answered, setAnswered] = useState(calls)
  if (answered !== calls) {
    setAnswered(calls)
    setMin(false)
  }
  const mode = isMin ? 'min' : full ? 'full' : 'normal'
  return {
    mode,
    isFull: mode === 'full',
    isMin,
    restore: () => setMin(false),
    toggleMin: () => setMin(!isMin),
    toggleFull: () => {
      setFull(!full)
      setMin(false)
    },
  }
}

/** The window mode of a floating panel, which keeps its own place and size. */
export function useFloatWindowMode(initial: 'normal' | 'full' = 'normal'): FloatModeState {
  const [mode, setMode] = useState<WindowMode>(initial)
  const [normalRect, setNormalRect] = useState<Rect | null>(null)
  return {
    mode,
    isFull: mode === 'full',
    isMin: mode === 'min',
    restore: () => setMode('normal'),
    toggleMin: () => setMode(mode === 'min' ? 'normal' : 'min'),
    toggleMax: () => setMode(mode === 'full' ? 'normal' : 'full'),
    reopen: () => setMode(initial),
    leaveNormal: (rect) => {
      if (mode === 'normal') setNormalRect(rect)
    },
    normalRect,
  }
}
