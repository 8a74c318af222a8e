/** The place a lecture is at; written by its player, followed by mind maps and pages. */
export type FocusTarget = {
  heading: string
  /** The sentence that is being spoken. */
  sentence: string
  /** The map's node that the script names for this part, if any. */
  node: string
}
