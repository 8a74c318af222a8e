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

/** The times between frames while that map is dragged about, and while nothing happens. */
async function dragMap(): Promise<{ ms: number[]; blank: number[] }> {
  const root = document.querySelector('me-root')!
  const at = (type: string, step: number) =>
    root.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        pointerType: 'mouse',
        buttons: 1,
        clientX: 600 + step * 5,
        clientY: 300 + step * 3,
      }),
    )
  const frames = async (act: (step: number) => void) => {
    const ms: number[] = []
    await nextFrame()
    for (let step = 1; step <= 40; step++) {
      const start = performance.now()
      act(step)
      await nextFrame()
      ms.push(performance.now() - start)
    }
    return ms
  }
  const place = () => root.getBoundingClientRect().left
  const blank = await frames(() => {})
  const before = place()
  at('pointerdown', 0)
  const ms = await frames((step) => at('pointermove', step))
  at('pointerup', 40)
  if (place() === before) throw new Error('the map did not move')
  return { ms, blank }
}
installMathStyles()
Object.assign(window, { drawMap, dragMap })
