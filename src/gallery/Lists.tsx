/*
 * Lays out the controls that present single items: cards in several conditions, a list of
 * questions, verdict marks, badges, counters, people and empty states. Only the question list
 * reacts to the user, through one index that says which row is highlighted. The rest is fixed
 * content, chosen to include awkward cases such as a very long name inside a narrow box and a
 * three-digit count.
 */
import { RotateCcw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge, Counter } from '../ui/controls/Badge'
import { Button, IconButton } from '../ui/controls/Button'
import { Card, CardTitle } from '../ui/controls/Card'
import { Empty } from '../ui/controls/Empty'
import { List, ListRow } from '../ui/controls/List'
import { Avatar, Person } from '../ui/controls/Person'
import { Progress } from '../ui/controls/Progress'
import { Verdict } from '../ui/controls/Verdict'
import { Columns, Line, Section, Stack } from './parts'

/**
 * The cards pass an empty onPick, so they take the form of pickable cards while a click changes
 * nothing here; the one marked on stays selected. The narrow box of 150 pixels around the last
 * person tests how a long name fits. The second empty state passes null as its art, unlike the
 * first, which leaves the choice to the control.
 */
export function Lists() {
  // Position in rows, counted from zero, and not the question number in the title. The start value
  // 1 highlights "第 3 题", since that is the second entry.
  const [row, setRow] = useState(1)
  // The const assertion keeps verdict and tag as exact literals, so verdict fits the Verdict
  // control and the tag comparisons below are checked against real values. Titles serve as React
  // keys and therefore have to differ from each other. The third entry has a title and a meta text
  // long enough to need cutting off, while its badge and buttons must keep their place on the
  // right.
  const rows = [
    { verdict: 'ok', title: '第 1 题　计算 (−2)³ ÷ 4', meta: '有理数的乘方', tag: '已掌握' },
    {
      verdict: 'bad',
      title: '第 3 题　解方程 x² − 5x + 6 = 0',
      meta: '一元二次方程 · 因式分解法',
      tag: '待复习',
    },
    {
      verdict: 'unknown',
      title:
        '第 12 题　如图，在平行四边形 ABCD 中，对角线 AC 与 BD 相交于点 O，点 E 是 CD 的中点，求三角形 DOE 的周长',
      meta: '平行四边形的性质 · 三角形中位线定理 · 勾股定理在几何图形计算中的综合运用',
      tag: '待复习',
    },
    { verdict: 'blank', title: '第 15 题　写一段话介绍你的家乡', meta: '习作', tag: '已忽略' },
  ] as const
  // Each row's badge tone is chosen from its tag: "已掌握" gives right, "待复习" gives star, and
  // whatever remains gives neutral, which here is "已忽略". A new tag would therefore appear as
  // neutral until it gets a case of its own.
  return (
    <>
      <Section title="卡片：常态、选中、进行中">
        <Columns>
          <Card on onPick={() => {}}>
            <Stack>
              <Line>
                <CardTitle>数学-期末复习卷（三）</CardTitle>
                <Badge tone="right">已完成</Badge>
              </Line>
              数学 · 试卷/练习 · 5 张图
            </Stack>
          </Card>
          <Card onPick={() => {}}>
            <Stack>
              <Line>
                <CardTitle>语文-《背影》预习</CardTitle>
                <Badge tone="accent">作业中</Badge>
              </Line>
              <Progress
                label="分析·读图 2/4"
                value={50}
                end={
                  <Button size="s" look="plain">
                    停止
                  </Button>
                }
              />
            </Stack>
          </Card>
          <Card onPick={() => {}}>
            <Stack>
              <Line>
                <CardTitle>英语-Unit 6 单词抄写</CardTitle>
                <Badge tone="star">未完成</Badge>
              </Line>
              英语 · 抄写
            </Stack>
          </Card>
        </Columns>
      </Section>
      <Section title="列表行：长题目截断，右侧不动">
        <List>
          {rows.map((one, at) => (
            <ListRow
              key={one.title}
              on={at === row}
              onPick={() => setRow(at)}
              lead={<Verdict verdict={one.verdict} signOnly />}
              title={one.title}
              meta={one.meta}
            >
              <Badge tone={one.tag === '已掌握' ? 'right' : one.tag === '待复习' ? 'star' : 'neutral'}>
                {one.tag}
              </Badge>
              <IconButton size="s" label="还要复习">
                <RotateCcw />
              </IconButton>
              <IconButton size="s" label="删除">
                <Trash2 />
              </IconButton>
            </ListRow>
          ))}
        </List>
      </Section>
      <Section title="标记与人">
        <Line>
          <Verdict verdict="ok" />
          <Verdict verdict="bad" />
          <Verdict verdict="blank" />
          <Verdict verdict="unknown" />
          <Verdict verdict="ok">对 14 题</Verdict>
          <Badge>已忽略</Badge>
          <Badge tone="accent">当前使用中</Badge>
          <Badge tone="star">⭐ 18 颗星</Badge>
          <Badge tone="right">已掌握，非常棒！</Badge>
          <Badge tone="wrong">上次没成功</Badge>
          <Counter n={3} />
          <Counter n={12} />
          <Counter n={120} />
          <Counter n={29} calm />
        </Line>
        <Line>
          <Person name="小满" />
          <Person name="王雨桐" />
          <Person name="Lily" />
          <Avatar name="欧阳明月" />
          <div style={{ width: 150 }}>
            <Person name="阿卜杜热合曼·买买提明" />
          </div>
        </Line>
      </Section>
      <Columns two>
        <Section title="空的地方">
          <Empty title="这一天还没有作业" text="登记一份作业，就会出现在这里。">
            <Button look="main">登记作业</Button>
          </Empty>
        </Section>
        <Section title="小地方">
          <Empty art={null} title="这个筛选下没有错题" text="换个条件看看。">
            <Button>清除筛选</Button>
          </Empty>
        </Section>
      </Columns>
    </>
  )
}
