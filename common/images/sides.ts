/** The longest sides of the smaller versions in which a stored photo can be asked for, in pixels. */
export const THUMB_SIDE = 640
export const PAGE_SIDE = 1600

/** The side that an address asks for; undefined for the photo as it is. */
export const sideIn = (address: string): number | undefined =>
  [THUMB_SIDE, PAGE_SIDE].find((side) => /[?&]side=(\d+)/.exec(address)?.[1] === String(side))
