/** Cuts what a lecture says into what is spoken in one go; line breaks and commas don't cut. */
export const splitTutorSentences = (text: string): string[] =>
  (text.match(/[^。！？!?；;]*[。！？!?；;]|[^。！？!?；;]+/g) ?? [])
    .map((sentence) => sentence.trim())
    .filter(Boolean)
