/*
 * Builds the mind map's theme from the library's own by overriding its palette and a set of CSS
 * variables.
 */
import { THEME, type Theme } from 'mind-elixir'

/** One colour for each main branch. */
const MINDMAP_PALETTE = [
  '#185FA5',
  '#854F0B',
  '#2E7D32',
  '#6A1B9A',
  '#C62828',
  '#00838F',
  '#37474F',
  '#8D6E63',
]

/**
 * Object spread is shallow, so cssVar spreads the library's variables once more; otherwise those
 * not listed here would be missing.
 */
export const mindMapTheme: Theme = {
  ...THEME,
  palette: MINDMAP_PALETTE,
  cssVar: {
    ...THEME.cssVar,
    '--root-bgcolor': '#185FA5',
    '--root-color': '#ffffff',
    '--root-border-color': '#185FA5',
    '--main-color': '#3a3a37',
    '--main-bgcolor': '#ffffff',
    '--color': '#6d6b64',
    '--bgcolor': '#ffffff',
    '--main-gap-x': '26px',
    '--main-gap-y': '22px',
    '--node-gap-x': '12px',
    '--node-gap-y': '6px',
    '--map-padding': '16px',
  },
}
