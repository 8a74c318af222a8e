import type { PromptDef } from '../../common/records/prompt'
import { KB_STYLE_DEF } from '../ask/materialPrompt'

/** The prompts that the page itself uses; the main process knows nothing of them. */
export const PAGE_PROMPT_DEFS: readonly PromptDef[] = [KB_STYLE_DEF]

type Overrides = Readonly<Record<string, string>> | undefined

/** An override counts even when it is empty. */
export const promptText = ({ id, default: text }: PromptDef, prompts: Overrides): string =>
  prompts?.[id] ?? text

export const isModified = (entry: PromptDef, prompts: Overrides): boolean =>
  promptText(entry, prompts) !== entry.default

export function withoutOverride(prompts: Overrides, id: string): Record<string, string> {
  const { [id]: _, ...rest } = prompts ?? {}
  return rest
}

/** A text that is the default again needs no override. */
export const withPrompt = (prompts: Overrides, entry: PromptDef, text: string): Record<string, string> =>
  text === entry.default ? withoutOverride(prompts, entry.id) : { ...prompts, [entry.id]: text }

/** By group, in the order in which the groups first occur. */
export function promptGroups(list: readonly PromptDef[]): [group: string, entries: PromptDef[]][] {
  const groups = [...new Set(list.map(({ group }) => group))]
  return groups.map((name) => [name, list.filter(({ group }) => group === name)])
}
