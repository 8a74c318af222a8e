/** How a mind map is laid out and how high its card is. */

/** In the order of the buttons; the number is stored and is the widget's direction. */
export const MINDMAP_LAYOUTS = [
  { value: 1, icon: '→', name: '向右展开' },
  { value: 2, icon: '⇄', name: '左右分布' },
  { value: 0, icon: '←', name: '向左展开' },
] as const
export type MindMapLayout = (typeof MINDMAP_LAYOUTS)[number]['value']

export const MINDMAP_LAYOUT_KEY = 'vesko.mindmap.layout.v2'
const USUAL: MindMapLayout = 2

function parseMindMapLayout(text: string): MindMapLayout {
  const stored = text.trim() ? Number(text) : NaN
  return MINDMAP_LAYOUTS.find(({ value }) => value === stored)?.value ?? USUAL
}

export function loadMindMapLayout(): MindMapLayout {
  try {
    const stored = localStorage.getItem(MINDMAP_LAYOUT_KEY)
    if (stored !== null) return parseMindMapLayout(stored)
  } catch {
    return USUAL
  }
  saveMindMapLayout(USUAL)
  return USUAL
}

/** The choice holds for every map that is drawn from now on; a full storage only costs the memory of it. */
export function saveMindMapLayout(layout: MindMapLayout): void {
  try {
    localStorage.setItem(MINDMAP_LAYOUT_KEY, String(layout))
  } catch {
    // The map in view has the new layout all the same.
  }
}

export const mindMapHeight = (leaves: number): number =>
  Math.min(620, Math.max(240, Math.round(leaves * 47 + 40)))
