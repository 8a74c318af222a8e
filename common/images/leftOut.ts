/**
 * None of the photos of earlier questions can go along: they are gone or damaged, or no model sees them. The page has told
 * the model that they do, so it hears this and asks without them.
 */
export const LEFT_OUT = '前面发的照片现在看不了'
