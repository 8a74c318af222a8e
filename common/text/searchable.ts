/** What searches compare: full-width letters and digits are typed with one keyboard and printed by another. */
export const searchable = (text: string): string => text.normalize('NFKC').toLowerCase()
