/**
 * The present moment for something that follows what was stamped then: the computer's clock may have been set back
 * meanwhile, and what was made later must not pass for the older one.
 */
export const stampAfter = (...earlier: (number | undefined)[]): number =>
  Math.max(Date.now(), ...earlier.map((at) => (at ?? 0) + 1))
