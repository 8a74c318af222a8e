/*
 * Renders one static homework screen in which the shared controls sit side by side. Three pieces
 * of local state make it respond: the picked calendar day, the selected board tab and the
 * highlighted question. Each goes down to its control as a value and comes back through that
 * control's callback. No state feeds another, so changing the tab or the question moves a
 * highlight while the article and the texts around it stay as written.
 */
import { Play, Plus, Settings } from 'lucide-react'
import { useState } from 'react'
import { Badge, Counter } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Calendar } from '../ui/controls/Calendar'
import { Card, CardTitle } from '../ui/controls/Card'
import { cx } from '../ui/controls/cx'
import { List, ListRow } from '../ui/controls/List'
import { Panel } from '../ui/controls/Panel'
import { Progress } from '../ui/controls/Progress'
import { Tabs } from '../ui/controls/Tabs'
import { Verdict } from '../ui/controls/Verdict'
import app from '../shell/App.module.css'
import styles from './Home.module.css'

/**
 * Turns day numbers into calendar marks. The date is padded to two digits, so 2 becomes
 * "2026-12-02", the same year-month-day form that the selected day uses. Every listed day gets
 * allDone true except 10 and 23, which gives the calendar both kinds of mark to draw; a day that
 * is not in the list gets no mark at all.
 */
const marks = [2, 3, 7, 8, 9, 10, 14, 15, 16, 21, 22, 23, 24].map((day) => ({
  date: `2026-12-${String(day).padStart(2, '0')}`,
  allDone: day !== 10 && day !== 23,
}))
/**
 * One entry per question row, in question order. The const assertion keeps the literal types;
 * without it the array would widen to strings and lose the exact names handed to Verdict. Values
 * repeat, so the rows below are keyed by position, which is sound as long as this list is never
 * reordered.
 */
const verdicts = ['ok', 'ok', 'bad', 'ok', 'blank', 'ok', 'unknown'] as const

/** The controls together, as a screen will use them. */
export function Home() {
  // Starts on a day that is also in marks, so the first render shows a day that is selected and
  // marked at once.
  const [day, setDay] = useState('2026-12-24')
  // Must equal one of the names given to Tabs, because there the name serves as both value and
  // label.
  const [tab, setTab] = useState('批改')
  // A zero-based index into verdicts, not the printed number. The start value 2 highlights the row
  // titled "第 3 题", whose verdict is "bad", and that agrees with the article beside it, which is
  // fixed on question 3.
  const [question, setQuestion] = useState(2)
  return (
    <div className={app.app}>
      <header className={app.top}>
        <div className={cx(app.brand, styles.brand)}>
          <img src="./logo.svg" alt="" width={30} height={30} />
          小满
        </div>
        <Button look="plain" aria-pressed>
          作业
        </Button>
        <Button look="plain" end={<Counter n={12} />}>
          错题库
        </Button>
        <Button look="plain" end={<Counter n={3} />}>
          疑问袋
        </Button>
        {['盘一盘', '聊一聊', '评一评', '发文件'].map((name) => (
          <Button key={name} look="plain">
            {name}
          </Button>
        ))}
        <span className={styles.space} />
        <Button look="plain">⭐ 18 颗星</Button>
        <Button look="plain" icon={<Settings />}>
          设置
        </Button>
      </header>
      <main className={styles.main}>
        <section className={styles.day}>
          <Button look="main" size="l" icon={<Plus />} wide>
            登记作业
          </Button>
          <Card lifted className={styles.calendar}>
            <Calendar value={day} onValue={setDay} marks={marks} />
          </Card>
          <div className={styles.cards}>
            <Card on onPick={() => {}} className={styles.task}>
              <header>
                <CardTitle>数学-期末复习卷（三）</CardTitle>
                <Badge tone="right">已完成</Badge>
              </header>
              <p className={styles.meta}>数学 · 试卷/练习 · 5 张图</p>
              <p>⭐⭐⭐⭐</p>
            </Card>
            <Card onPick={() => {}} className={styles.task}>
              <header>
                <CardTitle>语文-《背影》预习与课后思考题</CardTitle>
                <Badge tone="accent">作业中</Badge>
              </header>
              <p className={styles.meta}>语文 · 预习 · 2 张图</p>
              <Progress
                label="分析·读图 2/4"
                value={50}
                end={
                  <Button size="s" look="plain">
                    停止
                  </Button>
                }
              />
            </Card>
          </div>
        </section>
        <Card lifted className={styles.board}>
          <div className={styles.head}>
            <div>
              <h1>期末复习卷（三）</h1>
              <p className={styles.meta}>数学 · 今天 17:42 登记 · 对 14 题，错 2 题，1 题未作答</p>
            </div>
            <Button icon={<Play />}>错题快讲</Button>
            <Button look="main">提交作业</Button>
          </div>
          <Tabs
            label="作业看板"
            className={styles.tabs}
            value={tab}
            onValue={setTab}
            tabs={['内容', '知识', '批改', '总结', '提交'].map((name) => ({ value: name, label: name }))}
          />
          <div className={styles.body}>
            <List className={styles.toc}>
              {verdicts.map((verdict, at) => (
                <ListRow
                  key={at}
                  on={at === question}
                  onPick={() => setQuestion(at)}
                  lead={<Verdict verdict={verdict} signOnly />}
                  title={`第 ${at + 1} 题`}
                />
              ))}
            </List>
            <article className={styles.read}>
              <h2>第 3 题　一元二次方程求根</h2>
              <dl className={styles.pairs}>
                <dt>题目</dt>
                <dd>解方程 x² − 5x + 6 = 0</dd>
                <dt>你的作答</dt>
                <dd>x = 2</dd>
              </dl>
              <Panel tone="wrong">
                <strong>少了一个根</strong>
                因式分解得到 (x − 2)(x − 3) = 0，只让第一个括号等于 0，漏掉了第二个。
              </Panel>
              <Panel tone="right">
                <strong>想一想</strong>
                两个数相乘等于 0，其中哪些可能是 0？把每一种情况都写出来，再代回原式检验。
              </Panel>
            </article>
          </div>
        </Card>
      </main>
    </div>
  )
}
