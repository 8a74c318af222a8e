/** Loads the image library with the first picture that needs it: the window would otherwise open later. */
export const loadSharp = async () => (await import('sharp')).default
