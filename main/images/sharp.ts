/** Half a picture is an error. Mere warnings are common with complete phone photos. */
export const TOLERANT = { failOn: 'truncated' } as const

/** Loads the image library with the first picture that needs it: the window would otherwise open later. */
export const loadSharp = async () => (await import('sharp')).default
