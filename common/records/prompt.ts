/** One prompt of the catalogue, as the settings dialog shows it and as the model calls use it. */
export type PromptDef<Id extends string = string> = {
  /** Stable and unique; callers and the user's overrides name the prompt by it. */
  id: Id
  label: string
  /** The heading under which the settings dialog lists the prompt. */
  group: string
  desc: string
  /** Present where the program reads the model's output: a warning to whoever edits the text. */
  formatContract?: string
  default: string
}
