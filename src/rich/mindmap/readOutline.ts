import { Transformer } from 'markmap-lib/no-plugins'
import { escapeHtml } from '../../../common/text/escapeHtml'
import { escapeLooseSigns } from '../../../common/text/looseSigns'
import { autoWrapLatex, splitMath } from '../../formulas/math'
import { countNodes, normalizeOutline, trimDegenerateOutline, type OutlineTree } from '../outline'

/** Without plug-ins: the one for formulas would take their dollar signs away. */
const transformer = new Transformer()

const encode = (text: string) => text.replace(/[!-%'-/:=>?@[-`{-~]/g, (mark) => `&#${mark.charCodeAt(0)};`)

/** Writes the words of the nodes so that no sign in them is read as Markdown; reading the node's text undoes it. */
const guardWords = (outline: string) =>
  outline
    .split('\n')
    .map((line) => {
      const [, beginning = '', words = ''] = /^(\s*(?:- )?)(.*)$/.exec(line)!
      const typeset = /\\[A-Za-z([]/.test(words) ? autoWrapLatex(words) : words
      return (
        beginning +
        splitMath(typeset)
          .map(({ math, text, display }) => {
            if (!math)
              return escapeLooseSigns(text)
                .split(/(<[^<>]*>)/)
                .map((piece, at) => (at % 2 ? piece : encode(piece)))
                .join('')
            const sign = display ? '$$' : '$'
            return sign + encode(escapeHtml(text)) + sign
          })
          .join('')
      )
    })
    .join('\n')

/** What a map draws of an outline that a model wrote, and how many lines of its loops were left out. */
export function readOutline(code: string): { tree?: OutlineTree; dropped: number; problem?: string } {
  const { text, dropped } = trimDegenerateOutline(normalizeOutline(code))
  try {
    const tree: OutlineTree = transformer.transform(guardWords(text)).root
    if (countNodes(tree) > 1) return { tree, dropped }
    return { dropped, problem: '这张图谱没有可画的层级（模型这次给的是纯文字，没有用大纲格式）' }
  } catch (error) {
    return { dropped, problem: error instanceof Error ? error.message : String(error) }
  }
}
