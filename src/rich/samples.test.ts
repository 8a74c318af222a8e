/*
 * Runs each sample reply through the splitting, LaTeX wrapping and typesetting that replies go
 * through, and parses the map that closes one of them down to its top-level branches. The blocks
 * are split once and shared by both tests, so a sample that breaks is reported under its own id.
 */
import { Transformer } from 'markmap-lib/no-plugins'
import { expect, it } from 'vitest'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { autoWrapLatex, splitMath } from '../formulas/math'
import { normalizeOutline, toMindNodes, trimDegenerateOutline } from './outline'
import { renderLatex } from './renderLatex'
import { splitBlocks } from './replyBlocks'

// What the prompts ask the models for, read as the screens read it.
const replies = Object.entries(SAMPLE_REPLIES).map(([id, reply]) => ({ id, blocks: splitBlocks(reply) }))

it.each(replies)('$id: every block is closed and every formula can be typeset', ({ blocks }) => {
  for (const block of blocks) {
    // For text blocks, a formula counts as failed when its markup contains the colour #cc0000; the
    // formula itself is the assertion message.
    if (block.type === 'code') expect(block.closed).toBe(true)
    else
      for (const { math, text, display } of splitMath(autoWrapLatex(block.text)))
        if (math) expect(renderLatex(text, display), text).not.toContain('#cc0000')
  }
})

it('the knowledge map can be drawn whole', () => {
  // The map has to be the last block: prose after it would trip the check below, which also
  // narrows the type so that map.code can be read.
  const map = replies.find(({ id }) => id === 'assignment.map')!.blocks.at(-1)
  if (map?.type !== 'code' || map.route !== 'markmap') throw new Error('The reply ends without its map.')
  const { text, dropped } = trimDegenerateOutline(normalizeOutline(map.code))
  const nodes = toMindNodes(new Transformer().transform(text).root)
  expect([nodes.topic, dropped]).toEqual(['勾股定理练习', 0])
  expect(nodes.children!.map(({ topic }) => topic)).toEqual([
    '一、勾股定理',
    '二、立体图形中的最长线段',
    '三、实数',
  ])
})
