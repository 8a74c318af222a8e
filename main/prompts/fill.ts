/**
 * Puts values into a prompt's placeholders, such as `{content}`. Each value replaces the first place of its name in
 * the prompt and arrives unchanged, whatever dollar signs or braces it holds.
 */
export function fillPrompt(prompt: string, values: Record<string, string>): string {
  const places = Object.entries(values)
    .map(([name, value]) => ({ at: prompt.indexOf(`{${name}}`), length: name.length + 2, value }))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => b.at - a.at)
  return places.reduce(
    (text, { at, length, value }) => text.slice(0, at) + value + text.slice(at + length),
    prompt,
  )
}
