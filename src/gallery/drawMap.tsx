import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { installMathStyles } from '../shell/mathStyles'
import { MindMapView } from '../rich/mindmap/MindMapView'
import '../ui/theme/tokens.css'
import '../ui/theme/base.css'

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** For the measurement: draws a map of some 300 nodes, and answers how long it took until it could be moved. */
async function drawMap(): Promise<{ nodes: number; ms: number }> {
  const notes = [
    '公式 $v=\\frac{s}{t}$，单位要统一',
    '物体受到的合力越大，速度改变得越快',
    '常见的错误是把路程和位移混在一起',
    '生活里的例子：刹车后的汽车还会向前滑行一段距离',
  ]
  const branch = (_: unknown, at: number) =>
    [
      `- 第 ${at + 1} 单元`,
      ...[1, 2, 3].flatMap((part) => [`  - 知识点 ${part}`, ...notes.map((n) => `    - ${n}`)]),
    ].join('\n')
  const code = Array.from({ length: 19 }, branch).join('\n')
  const place = document.getElementById('root')!
  const start = performance.now()
  flushSync(() => createRoot(place).render(<MindMapView code={code} />))
  // The frame after the one that shows it: everything before is done.
  await nextFrame()
  await nextFrame()
  return { nodes: place.querySelectorAll('me-tpc').length, ms: performance.now() - start }
}
installMathStyles()
Object.assign(window, { drawMap })
