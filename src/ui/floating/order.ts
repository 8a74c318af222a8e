import { create } from 'zustand'

/** The open floating panels from bottom to top, and the one that Escape closes. */
export const useFloatingOrder = create<{ order: readonly string[]; active: string | null }>(() => ({
  order: [],
  active: null,
}))

/** Brings a panel to the front; the first time, it joins the others there. */
export function raisePanel(id: string): void {
  const { order, active } = useFloatingOrder.getState()
  if (active === id && order.at(-1) === id) return
  useFloatingOrder.setState({ order: [...order.filter((one) => one !== id), id], active: id })
}

/** Its neighbours don't take over Escape: a second press must not close what the pupil never touched. */
export function dropPanel(id: string): void {
  useFloatingOrder.setState(({ order }) => ({ order: order.filter((one) => one !== id) }))
}
