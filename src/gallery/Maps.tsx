/*
 * Shows practice pages and mind maps built from sample replies and from one map written here.
 * Choosing a practice kind picks a reply, takes the code out of its fence and builds a page from
 * it. The first map also follows a search text and a spoken sentence, and the last one gets plain
 * prose to show what happens when there is no hierarchy.
 */
import { useMemo, useState } from 'react'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { MindMapView } from '../rich/mindmap/MindMapView'
import { HtmlPageCard } from '../rich/page/HtmlPageCard'
import { buildPracticePage } from '../rich/practice/document'
import { Button } from '../ui/controls/Button'
import { Segmented } from '../ui/controls/Segmented'
import { TextField } from '../ui/controls/TextField'
import { Line, Section } from './parts'

/**
 * Returns what stands between the opening and the last closing fence; [^] also matches line
 * breaks. An id without a reply, or a reply without a fence, makes this throw while rendering, as
 * the assertions are not checked at run time.
 */
const inFence = (id: string) => /```\w+\n([^]*)\n```/.exec(SAMPLE_REPLIES[id]!)![1]!

/**
 * String.raw keeps the backslashes of the formulas. In an ordinary template, the \f of \frac would
 * turn into a form feed.
 */
const unit = String.raw`# 九年级物理 · 功和机械能
## 功
### 定义：力与在力的方向上移动距离的乘积
### 公式 $W=Fs$，单位是焦耳（J）
### 不做功的三种情况
- 有力无距离：推石头没推动
- 有距离无力：踢出去的足球在地面上滚动
- 力与运动方向垂直：提着水桶水平走路
## 功率
### 公式 $P=\frac{W}{t}$
### 1 千瓦 = 1000 瓦，表示每秒做 1000 焦耳的功，不要和功的单位混淆
## 动能和势能
### 动能 $E_k=\frac12mv^2$
### 重力势能：质量越大、举得越高，重力势能越大
### 弹性势能
## 机械能守恒
### 条件：只有动能和势能相互转化
### 例子：单摆、滚摆、人造卫星`

/**
 * Each value doubles as the id under which inFence looks up the reply, so it must match a key
 * there.
 */
const practices = [
  { value: 'assignment.practiceFlash', label: '闪卡速记' },
  { value: 'assignment.practiceCloze', label: '遮罩回忆' },
  { value: 'assignment.practiceQuiz', label: '自测练习' },
]

export function Maps() {
  const [find, setFind] = useState('')
  // Becomes the focus of the first map, together with a fixed heading that matches a branch of
  // unit. A falsy sentence gives null instead, so the map has nothing to follow.
  const [sentence, setSentence] = useState('')
  const [practice, setPractice] = useState('assignment.practiceFlash')
  // Rebuilt when the practice kind changes, and not on every keystroke in the search box, which
  // also renders this component again.
  const page = useMemo(() => buildPracticePage(inFence(practice)), [practice])
  return (
    <>
      <Section title="边学边练">
        <Segmented label="练习" value={practice} choices={practices} onValue={setPractice} />
        <HtmlPageCard code={page} grow />
      </Section>
      <Section title="思维导图：公式、查找、跟着讲解走">
        <Line>
          <TextField
            value={find}
            onValue={setFind}
            placeholder="按知识点名字找"
            aria-label="按知识点名字找"
          />
          <Button onClick={() => setSentence('我们先来看弹性势能')}>讲到弹性势能</Button>
          <Button onClick={() => setSentence('')}>不讲了</Button>
        </Line>
        <MindMapView
          code={unit}
          find={find}
          focus={sentence ? { heading: '动能和势能', sentence, node: '' } : null}
          onFullscreen={() => {}}
          onCollect={() => Promise.resolve()}
        />
      </Section>
      <Section title="作业的知识大纲">
        <MindMapView code={inFence('assignment.map')} />
      </Section>
      <Section title="画不出来的">
        <MindMapView code="这次只写了一段话，没有分层级。" />
      </Section>
    </>
  )
}
