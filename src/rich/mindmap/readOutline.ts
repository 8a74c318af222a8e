import { Transformer } from 'markmap-lib/no-plugins'
import { splitMath } from '../math'
import { countNodes, normalizeOutline, trimDegenerateOutline, type OutlineTree } from '../outline'

/** Without plug-ins: the one for formulas would take their dollar signs away. */
const transformer = new Transformer()

/** Writes formulas so that no backslash or star in them is read as Markdown; reading the node's text undoes it. */
const guardFormulas = (text: string) =>
  splitMath(text)
    .map(({ math, text, display }) => {
      if (!math) return text
      const sign = display ? '$$' : '$'
      return sign + text.replace(/[!-/:-@[-`{-~]/g, (mark) => `&#${mark.charCodeAt(0)};`) + sign
    })
    .join('')

/** What a map draws of an outline that a model wrote, and how many lines of its loops were left out. */
export function readOutline(code: string): { tree?: OutlineTree; dropped: number; problem?: string } {
  const { text, dropped } = trimDegenerateOutline(normalizeOutline(code))
  try {
    const tree: OutlineTree = transformer.transform(guardFormulas(text)).root
    if (countNodes(tree) > 1) return { tree, dropped }
    return { dropped, problem: '这张图谱没有可画的层级（模型这次给的是纯文字，没有用大纲格式）' }
  } catch (error) {
    return { dropped, problem: error instanceof Error ? error.message : String(error) }
  }
}
