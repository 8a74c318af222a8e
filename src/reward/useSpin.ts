/*
 * Runs a draw from the press to the shown prize. `spin` picks a prize, waits for the payment and
 * then sets `pending` and the new angle; `finish` moves `pending` into `result`. Both the disc's
 * transition end and a timer may call `finish`, whichever comes first.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { playChime, playProgressTick, startProgressTicks } from '../ui/cues'
import { spinReward } from '../assignment/stars'
import { canSpin, pickPrizeIndex, spinTargetAngle, WHEEL_SPIN_MS, WHEEL_TURNS } from './wheelMath'

type SpinResult = { prize: string; balance: number }

const FAILED = '这次没抽成，请再试一次'

/** One turn of the wheel: the draw is paid for and written down before anything moves. */
export function useSpin(prizes: readonly string[], cost: number, balance: number) {
  const [rotation, setRotation] = useState(0)
  const [pending, setPending] = useState<SpinResult | null>(null)
  const [result, setResult] = useState<SpinResult | null>(null)
  const [error, setError] = useState('')
  // A ref changes at once, so a second press is stopped even before the next render.
  const drawing = useRef(false)

  const finish = () => {
    // The later of the two callers finds nothing pending, so the chime sounds once for a draw.
    if (!pending) return
    setResult(pending)
    setPending(null)
    playChime()
  }

  const timeOver = useEffectEvent(finish)
  // The disc's own end may never be told, for instance while the window is hidden.
  useEffect(() => {
    if (!pending) return
    const stopTicks = startProgressTicks(WHEEL_SPIN_MS)
    const timer = setTimeout(() => timeOver(), WHEEL_SPIN_MS)
    return () => {
      stopTicks()
      clearTimeout(timer)
    }
  }, [pending])

  const spin = async () => {
    if (drawing.current || pending || !canSpin(balance, cost, prizes)) return
    drawing.current = true
    const index = pickPrizeIndex(prizes.length, Math.random())
    const prize = prizes[index] ?? ''
    setError('')
    const answer = await spinReward(cost, prize)
    drawing.current = false
    setResult(null)
    if (!answer.ok) return setError(answer.error || FAILED)
    // Without a state in the answer the new balance is worked out here: 13 stars less a price of 5
    // leave 8.
    setPending({ prize, balance: answer.state?.balance ?? Math.max(0, balance - cost) })
    playProgressTick(0)
    setRotation(spinTargetAngle(rotation, index, prizes.length, WHEEL_TURNS))
  }

  return { rotation, spinning: pending !== null, result, error, spin, finish }
}
