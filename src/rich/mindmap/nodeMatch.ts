/** Finds the node of a map that a lecture is talking about, and says which one a pupil means. */
import type { MindNode } from '../outline'
import { mentionScore, topicMatchScore } from '../page/matchScore'

const HEADING_MATCH_MIN = 0.65
const MENTION_MATCH_MIN = 0.8
const MENTION_LEAD_MIN = 0.1
const SAME_SCORE = 1e-9

export type NodeMatch = { id: string; topic: string; depth: number }

/** The topic without the 一、 or 1、 that the map puts in front. */
const stripTopicNumber = (topic: string): string =>
  topic.replace(/^(?:[一二三四五六七八九十百]+[、.．]|\d+[、.．](?!\d))\s*/, '')

/** Every node, breadth-first, with its depth below the given one. */
function nodesOf(root: MindNode): { node: MindNode; depth: number }[] {
  const found = [{ node: root, depth: 0 }]
  for (const { node, depth } of found)
    for (const child of node.children ?? []) found.push({ node: child, depth: depth + 1 })
  return found
}

export const findNodeById = (tree: MindNode | undefined, id: string): MindNode | undefined =>
  tree && nodesOf(tree).find(({ node }) => node.id === id)?.node

export function matchHeadingNode(tree: MindNode | undefined, text: string): NodeMatch | undefined {
  if (!tree) return
  let best: (NodeMatch & { score: number }) | undefined
  // The shallower node comes first, so a later one must be better.
  for (const { node, depth } of nodesOf(tree)) {
    const score = topicMatchScore(node.topic, text)
    if (score >= HEADING_MATCH_MIN && score > (best?.score ?? 0) + SAME_SCORE)
      best = { id: node.id, topic: node.topic, depth, score }
  }
  return best && { id: best.id, topic: best.topic, depth: best.depth }
}

/** The node below `subtree` that a sentence clearly names; else the previous one while it is still among the best. */
export function matchSentenceNode(
  subtree: MindNode | undefined,
  sentence: string,
  previousId?: string,
): NodeMatch | undefined {
  if (!subtree || !sentence.trim()) return
  const candidates = nodesOf(subtree)
    .slice(1)
    .map(({ node: { id, topic }, depth }) => ({
      match: { id, topic, depth },
      score: mentionScore(stripTopicNumber(topic), sentence),
    }))
    .filter(({ score }) => score >= MENTION_MATCH_MIN)
    .sort((a, b) => b.score - a.score || b.match.depth - a.match.depth)
  const [best, next] = candidates
  if (!best) return
  if (best.score - (next?.score ?? 0) >= MENTION_LEAD_MIN) return best.match
  return candidates.find(
    ({ match, score }) => match.id === previousId && best.score - score < MENTION_LEAD_MIN,
  )?.match
}

/** A node and all that it stands under, without the middle of the map. */
export function pathTo(root: MindNode, id: string): readonly MindNode[] {
  return pathsIn(root).find(([node]) => node?.id === id) ?? []
}

function pathsIn(root: MindNode): readonly (readonly MindNode[])[] {
  const paths: (readonly MindNode[])[] = (root.children ?? []).map((node) => [node])
  for (const path of paths) for (const child of path[0]!.children ?? []) paths.push([child, ...path])
  return paths
}

/** The day before a homework on the map of a week. */
const DAY = /^\d{1,2}\/\d{1,2} /

/** What a node is called away from its map: its text, behind as much of what it stands under as tells it apart. */
export function nodeName(root: MindNode, { id, topic }: MindNode): string {
  const days = (root.children ?? []).map((node) => node.topic.replace(DAY, ''))
  const wordsOf = (path: readonly MindNode[]) =>
    path.map((node) => {
      const text = stripTopicNumber(node.topic.trim())
      const short = text.replace(DAY, '')
      // Two homeworks with one title have nothing but their days.
      return days.filter((other) => other === short).length > 1 ? text : short
    })
  const own = wordsOf(pathTo(root, id))
  let name = topic.trim()
  let same = pathsIn(root)
    .map(wordsOf)
    .filter(([text]) => text === own[0])
  for (let length = 2; same.length > 1 && length <= own.length; length++) {
    const left = same.filter((path) => path[length - 1] === own[length - 1])
    // What all of them stand under says nothing.
    if (left.length < same.length) name = own.slice(0, length).reverse().join('：')
    same = left
  }
  return name
}
