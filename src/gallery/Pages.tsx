/*
 * Shows whole HTML pages in cards, with a viewer that opens above them. The pages are prepared
 * once, when the module loads, from sample replies and from markup written here. Every card
 * reports a fullscreen request through the same callback, which stores a target; while a target is
 * set, the viewer is shown, and closing it clears the target. The lecture card can also be
 * searched and told which place to show.
 */
import { useState } from 'react'
import { buildPracticePage } from '../rich/practice/document'
import { HtmlPageCard } from '../rich/page/HtmlPageCard'
import { usePageFind } from '../rich/page/PageFindBox'
import { Button } from '../ui/controls/Button'
import { ContentViewer } from '../viewer/ContentViewer'
import type { ViewerTarget } from '../viewer/target'
import { Line, Section } from './parts'

/** The replies that the prompts ask for, as the readers cut them out of their fences. */
const samples = import.meta.glob<Record<string, string>>(
  '../../main/prompts/samples/{check,lecture,knowledge,practice}.ts',
  { eager: true },
)
/**
 * Looks through the loaded modules for the first one that exports this name. If the reply has an
 * html fence, its inside is returned, otherwise the reply as it is. An unknown name gives an empty
 * text rather than an error. It can run at module level because the glob is eager, so the modules
 * are already there.
 */
const sample = (name: string) => {
  const reply = Object.values(samples).find((file) => name in file)?.[name] ?? ''
  return /```html\n([^]*)\n```/.exec(reply)?.[1] ?? reply
}

const title = `<div class="kb-title" data-kb-brief-src="1"><div class="kb-title-main">八年级上册 第一章 勾股定理练习 · 知识清单</div><div class="kb-title-sub">数学 · 12月24日 · 知识清单</div></div>`
const lecture = sample('LECTURE_PAGE_REPLY')
/**
 * The title block goes in front of the reply, so the card receives both as a single page.
 */
const brief = title + sample('KNOWLEDGE_LIST_REPLY')
/** Some models add a few lines of styles, which mostly begin like this. */
const check = `<style>*{margin:0;padding:0}body{padding:0}.tip{width:100%;padding:12px;background:#fff7ed}</style>
${sample('CHECK_COPY_REPLY')}<div class="tip">把「鹅」字多写两遍。</div><table><tr><th>写成</th><td>我鸟</td></tr></table>`
const practice = buildPracticePage(sample('PRACTICE_QUIZ_REPLY'))
/**
 * This is an ordinary template, so each backslash of a formula is doubled to arrive as one. The
 * last sentence has dollar signs that are prices, next to real formulas, and the image points to
 * an outside address.
 */
const broken = `<h1>摆的周期</h1><p>拖动滑块，看周期怎样随摆长变化：$T=2\\pi\\sqrt{\\frac{l}{g}}$</p><img src="https://example.com/pendulum.png" alt="单摆示意图"><p>铁在氧气里燃烧：$\\ce{3Fe + 2O2 ->[点燃] Fe3O4}$，一本练习册 $5，两本 $10。</p>`
const drawing = 'A=(0,0)\nB=(4,0)\nC=(0,3)\nPolygon(A,B,C)'

export function Pages() {
  const [target, setTarget] = useState<ViewerTarget>()
  // Each click stores a new object, even when the same place is asked for twice. It stays
  // undefined until the first click.
  const [place, setPlace] = useState<{ heading: string; sentence: string }>()
  // Must get the same code as the lecture card, since the result is spread onto that card.
  const find = usePageFind(lecture)
  // The cast is needed because kind arrives as a plain string; the compiler therefore does not
  // check that kind and code belong together. A second call replaces the target that is open.
  const show = (kind: string, code: string, fileBase?: string) =>
    setTarget({ kind, code, fileBase } as ViewerTarget)
  return (
    <>
      <Section title="讲评">
        <Line>
          <Button onClick={() => setPlace({ heading: '第 2 题', sentence: '' })}>讲到第 2 题</Button>
          <Button
            onClick={() =>
              setPlace({
                heading: '第 2 题',
                sentence: '杯高和底面直径垂直，所以它们是两条直角边，吸管就是斜边',
              })
            }
          >
            讲到其中一句
          </Button>
          <Button onClick={() => show('geogebra', drawing)}>几何作图</Button>
        </Line>
        <HtmlPageCard code={lecture} grow onFullscreen={show} locate={place} {...find} />
      </Section>
      <Section title="抄写检查，带几行样式">
        <HtmlPageCard code={check} onFullscreen={show} />
      </Section>
      <Section title="知识清单">
        <HtmlPageCard code={brief} grow onFullscreen={show} fileBase="数学 勾股定理练习" />
      </Section>
      <Section title="边学边练">
        <HtmlPageCard code={practice} grow onFullscreen={show} />
      </Section>
      <Section title="引用了外部图片的网页">
        <HtmlPageCard code={broken} onFullscreen={show} />
      </Section>
      {target && <ContentViewer target={target} onClose={() => setTarget(undefined)} />}
    </>
  )
}
