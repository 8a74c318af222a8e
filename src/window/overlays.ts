/** Whatever lies above the page: dialogs, viewers, floating windows. Each feature opens its own. */
import { cloneElement, createElement, type ComponentType, type ReactElement } from 'react'
import { create } from 'zustand'
import { ConfirmDialog } from '../ui/chrome/ConfirmDialog'

/** `calls` counts how often it was asked for again. */
type Overlay = { id: number; key: string; element: ReactElement; calls: number }

export const useOverlays = create<{ list: readonly Overlay[] }>(() => ({ list: [] }))

let lastId = 0

/**
 * Shows a component above everything opened before. With a `key`, one that is open under the same key gives way.
 * Answers the function that closes it.
 */
export function openOverlay<P extends object>(
  View: ComponentType<P>,
  props: Omit<P, 'onClose'>,
  key = '',
): () => void {
  const id = ++lastId
  const close = () => useOverlays.setState(({ list }) => ({ list: list.filter((one) => one.id !== id) }))
  const element = createElement(View, { ...props, onClose: close } as P)
  useOverlays.setState(({ list }) => ({
    list: [...list.filter((one) => !key || one.key !== key), { id, key, element, calls: 0 }],
  }))
  return close
}

/**
 * The same for a window in which the pupil does something: one that is open under the key, or lies in its pill, comes
 * back as he left it.
 */
export function showOverlay<P extends object>(
  View: ComponentType<P>,
  props: Omit<P, 'onClose'>,
  key: string,
): () => void {
  const { list } = useOverlays.getState()
  if (!list.some((one) => one.key === key)) return openOverlay(View, props, key)
  const change = (one: Overlay) =>
    one.key === key ? { ...one, element: cloneElement(one.element, props), calls: one.calls + 1 } : one
  useOverlays.setState({ list: list.map(change) })
  return () => closeOverlay(key)
}

export function closeOverlay(key: string): void {
  useOverlays.setState(({ list }) => ({ list: list.filter((one) => one.key !== key) }))
}

/** Whether anything is open whose key begins so. */
export const useOverlayOpen = (prefix: string): boolean =>
  useOverlays(({ list }) => list.some(({ key }) => key.startsWith(prefix)))

type Question = { title: string; text: string; okText?: string; cancelText?: string; danger?: boolean }

/** Asks the pupil and waits; closing the question in any other way counts as no. */
export function askConfirm(question: Question): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (yes: boolean) => () => {
      close()
      resolve(yes)
    }
    const close = openOverlay(ConfirmDialog, { ...question, onOk: answer(true), onCancel: answer(false) })
  })
}

/** Says what went wrong and waits until the pupil has seen it. */
export const showProblem = (text: string): Promise<void> => tell('这一步没有成功', text)

/** Says something that must not be missed, and waits until the pupil has seen it. */
export function tell(title: string, text: string): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      close()
      resolve()
    }
    const close = openOverlay(ConfirmDialog, {
      title,
      text,
      okText: '知道了',
      cancelText: null,
      onOk: done,
      onCancel: done,
    })
  })
}
