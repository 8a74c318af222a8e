/*
 * Feeds the reply renderer with texts that cover lessons, tables, chemistry, code, mind maps and
 * unfinished fences. The texts are constants, shown whole, except in one section where a small
 * component reveals a text bit by bit. That component tells the renderer through pending whether
 * more is to come.
 */
import { useEffect, useState } from 'react'
import { Button } from '../ui/controls/Button'
import { MathText } from '../rich/MathText'
import { RichReply } from '../rich/RichReply'
import { Columns, Line, Section, Stack } from './parts'

/**
 * Raw, because \times would otherwise begin with a tab. The last line mixes formulas with the
 * prices $5 and $10, which must stay plain text.
 */
const LESSON = String.raw`## 这道题在问什么

圆柱形水杯的**底面半径**是 3 cm，高是 7 cm。吸管斜放在杯内，**最长**能放进去多长？

> 想一想：吸管、杯高和底面直径，围成了一个什么图形？

### 一步一步来

1. 底面直径 $d=2\times 3=6$ cm，因为**“直径”**是半径的 2 倍。
2. 杯高和直径互相垂直，所以用勾股定理：
   $$l=\sqrt{d^2+h^2}=\sqrt{6^2+7^2}=\sqrt{85}$$
3. 约等于 9.2 cm，记得写**单位：**厘米。

- [x] 找到直角三角形
- [ ] 换一个杯子再算一次

方程 $x^2-5x+6=0$ 的根由公式 \[x=\frac{-b\pm\sqrt{b^2-4ac}}{2a}\] 得到；一支铅笔 $5，两支 $10，这里没有公式。`

/**
 * Backticks come in through expressions, since a bare one would end the template, and an escaped
 * one would keep its backslash in a raw string. Some table cells hold formulas with the pipe
 * character, which also separates columns.
 */
const TABLES = String.raw`### 三种反应放在一起看

| 反应 | 方程式 | 现象 | 容易错的地方 |
|:--|:--|:--|:--|
| 氢气燃烧 | $\ce{2H2 + O2 ->[点燃] 2H2O}$ | 淡蓝色火焰 | 忘了配平 |
| 铁和硫酸铜 | $\ce{Fe + CuSO4 -> FeSO4 + Cu}$ | 铁钉表面变红 | 把铁写成 $+3$ 价 |
| 碳酸钙遇酸 | $\ce{CaCO3 + 2HCl -> CaCl2 + H2O + CO2 ^}$ | 有气泡 | 漏写气体符号 |

绝对值 $|x-2|$ 的两种情况：

| 条件 | 结果 |
|---|---|
| $x\ge 2$ | $|x-2|=x-2$ |
| $x<2$ | $|x-2|=2-x$ |

#### 用程序验证一下

${'```'}python
for x in range(1, 7):      # 逐个代入
    if x**2 - 5*x + 6 == 0:
        print(x, "是方程的根")
${'```'}

行内的代码像 ${'`print(x)`'} 这样写。资料见 https://example.com/chem，看完再做下一题。`

const REPORT = `本周一共 42 道题，正确率80%，比上周**进步**了。还剩 3 道错题未掌握，主要薄弱在「浮力」，建议每天用 15 分钟复习。`

const MAP = `先看这一章的结构：

${'```'}markmap
- 勾股定理
  - 求斜边
    - 两条直角边平方相加，再开平方
  - 求直角边
    - 斜边平方减去另一条直角边的平方
  - 立体图形
    - 圆柱里最长的斜线
    - 直径等于半径的 2 倍
${'```'}

看完以后，合上图试着讲一遍。`

/** Writes a text as a model would, a few characters at a time, and begins anew when asked. */
function Growing({ text }: { text: string }) {
  const [length, setLength] = useState(0)
  // Derived from the length, so setting the length to 0 is enough to start again.
  const pending = length < text.length
  // Every step schedules the next one, 4 characters after 40 ms. A text of 10 characters goes 0,
  // 4, 8, 12 and then stops; running past the end does no harm, as slice returns just what exists.
  useEffect(() => {
    if (!pending) return
    const timer = setTimeout(() => setLength(length + 4), 40)
    // Drops the waiting timer before the next step and when the component goes away, so no late
    // update arrives.
    return () => clearTimeout(timer)
  }, [length, pending])
  return (
    <Stack>
      <Line>
        <Button size="s" disabled={pending} onClick={() => setLength(0)}>
          再写一遍
        </Button>
      </Line>
      <RichReply text={text.slice(0, length)} pending={pending} />
    </Stack>
  )
}

/**
 * The growing text joins the lesson and the map, so its renderer also meets a mind map fence that
 * is still open.
 */
export const Replies = () => (
  <>
    <Columns two>
      <Section title="讲题">
        <RichReply text={LESSON} />
      </Section>
      <Section title="表格、化学式和代码">
        <RichReply text={TABLES} />
      </Section>
      <Section title="正在写的回复">
        <Growing text={`${LESSON}\n\n${MAP}`} />
      </Section>
      <Stack>
        <Section title="学习报告，数字和重点自动加粗">
          <RichReply text={REPORT} emphasize />
        </Section>
        <Section title="没有写完的卡片">
          <RichReply text={'```html\n<h1>勾股'} pending />
          <RichReply text={'```markmap\n- 勾股'} />
        </Section>
        <Section title="短文本里的公式">
          <p>
            <MathText text="已知 frac{1}{2}x+3=7，求 x^2 的值。" />
          </p>
          <p>
            <MathText text="这条公式写坏了：$\frac{1}$，其余的字照常显示。" />
          </p>
        </Section>
      </Stack>
    </Columns>
    <Section title="带思维导图的回复">
      <RichReply text={MAP} />
    </Section>
  </>
)
