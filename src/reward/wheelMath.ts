/** The geometry and chance of the wheel; angles in degrees clockwise from the top. */

const WHEEL_SIZE = 300
export const WHEEL_LABEL_RADIUS = 96
export const WHEEL_LAMP_RADIUS = 166
export const WHEEL_SPIN_MS = 7200
export const WHEEL_TURNS = 9

export const canSpin = (balance: number, cost: number, prizes: readonly string[]): boolean =>
  Number.isFinite(balance) && balance >= cost && cost >= 1 && prizes.some((prize) => prize.trim())

export const sectorAngle = (count: number): number => (count > 0 ? 360 / count : 360)

export function pickPrizeIndex(count: number, random: number): number {
  if (count <= 0) return 0
  return Math.floor(Math.min(0.999999, Math.max(0, random || 0)) * count)
}

const turn = (angle: number) => ((angle % 360) + 360) % 360

/** Where the disc stops so that a sector's middle lies under the pointer; it only ever turns forward. */
export function spinTargetAngle(from: number, index: number, count: number, turns = 5): number {
  const whole = 360 * Math.max(1, Math.floor(turns))
  if (count <= 0) return from + whole
  const middle = (Math.min(count - 1, Math.max(0, index)) + 0.5) * sectorAngle(count)
  return from + whole + turn(turn(360 - middle) - turn(from))
}

/** A place on a circle around the disc's centre. */
export function placeOnWheel(angle: number, radius: number): { left: number; top: number } {
  const radians = (angle * Math.PI) / 180
  return {
    left: WHEEL_SIZE / 2 + Math.sin(radians) * radius,
    top: WHEEL_SIZE / 2 - Math.cos(radians) * radius,
  }
}
