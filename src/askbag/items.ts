/** The questions that the pupil has put aside. */
import { bridge } from '../bridge'
import { setCount } from '../window/counts'
import { inOrder } from '../window/inOrder'

const ask = inOrder()

/** A read that fails leaves the number as it was. */
export async function refreshAskBag(): Promise<void> {
  const isNews = ask()
  const open = await bridge.listAskBagItems({ state: 'open' }).catch(() => undefined)
  if (open && isNews()) setCount('askbag', open.length)
}
