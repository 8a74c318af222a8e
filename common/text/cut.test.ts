/*
 * Checks that an answer broken off midway is cut back to its last finished sentence or list line,
 * and to nothing where none is finished.
 */
import { expect, it } from 'vitest'
import { wholeSentences } from './cut'

it.each([
  ['先通分。再把分子相', '先通分。'],
  ['他说：“快走！”妈妈听', '他说：“快走！”'],
  ['列式对了👍\n第二步是把', '列式对了👍'],
  ['就差一点点～\n读第 3～5 段，然', '就差一点点～'],
  ['✅ 列式对。\n❌ 单位没', '✅ 列式对。'],
  ['- 交换律：换位置\n- 结合律：换顺', '- 交换律：换位置'],
  ['第二步：\n- 先把', ''],
  ['先算括号里的。\n\n### 第二步\n\n**再算乘法**\n把 25×', '先算括号里的。'],
  ['**得数是 12。**\n再看', '**得数是 12。**'],
  ['第一步是把 3～5 页', ''],
])('of %j whole sentences are %j', (text, whole) => expect(wholeSentences(text)).toBe(whole))
