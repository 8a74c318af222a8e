/**
 * Photos of earlier questions that can't go along: gone, damaged, or no model sees them. The page has told the model that
 * they do, so it hears which ones don't, by their places from 1 on, and asks without them.
 */
const LEFT_OUT = /前面发的照片现在看不了（第 ([\d、]+) 张）/

export const leftOut = (places: readonly number[]): Error =>
  new Error(`前面发的照片现在看不了（第 ${places.join('、')} 张）`)

export const placesLeftOut = (message: string): number[] =>
  LEFT_OUT.exec(message)?.[1]!.split('、').map(Number) ?? []
