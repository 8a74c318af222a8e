/** What `npm run bench` drives: a long reply that arrives in pieces, with the time that each one blocks the page. */
import { createRoot } from 'react-dom/client'
import { flushSync } from 'react-dom'
import { installMathStyles } from '../shell/mathStyles'
import { RichReply } from '../rich/RichReply'
import '../ui/theme/tokens.css'
import '../ui/theme/base.css'

const SECTION = String.raw`### 第 N 步：换一种方法再算一遍

已知直角三角形的两条直角边分别是 $a=N$ 和 $b=N+1$，先把**已知条件**写在图上，再想一想要求的是哪一条边。很多同学在这里急着代入数字，反而忘了看单位是不是一致。

$$c=\sqrt{a^2+b^2}=\sqrt{N^2+(N+1)^2}$$

- 斜边总是最长的一条，所以 $c>b$；如果算出来比直角边还短，一定是哪里写错了
- 把结果代回原来的式子检验一遍，再写上“答”和单位

| 量 | 数值 | 说明 |
|---|---|---|
| 直角边 | N | 题目里给出的长度，单位是厘米 |
| 斜边 | 约 N | 开方以后保留一位小数，注意四舍五入 |

做完以后合上本子，试着把这一步讲给家里人听。讲得清楚，才是真的会了；讲不清楚的地方，就是还要再看一眼的地方。下一步我们换一个立体图形，看看同样的方法还能不能用。

> 小提醒：圆柱、长方体和圆锥里都藏着直角三角形。先找到两条互相垂直的线，再把第三条线连起来，图就画好了。画图的时候用铅笔和尺子，辅助线画成虚线，这样过几天再看也能一眼看懂，检查的时候也不容易弄混。如果题目没有给图，就自己画一张，把每个已知的长度都标上去。
`

/** `sections` sections hold four formulas each; the answer has the milliseconds of every piece. */
function stream(sections: number, pieces: number): number[] {
  const text = Array.from({ length: sections }, (_, index) =>
    SECTION.replace(/\bN\b/g, String(index + 3)),
  ).join('\n')
  const place = document.createElement('div')
  place.style.width = '720px'
  document.body.replaceChildren(place)
  const root = createRoot(place)
  const ms: number[] = []
  for (let piece = 1; piece <= pieces; piece++) {
    const shown = text.slice(0, Math.ceil((text.length * piece) / pieces))
    const start = performance.now()
    flushSync(() => root.render(<RichReply text={shown} pending={piece < pieces} />))
    // Reading a height makes the browser lay the page out now.
    void place.offsetHeight
    ms.push(performance.now() - start)
  }
  root.unmount()
  return ms
}

declare global {
  interface Window {
    streamReply: typeof stream
  }
}

installMathStyles()
window.streamReply = stream
