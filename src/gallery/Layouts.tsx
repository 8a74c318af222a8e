/*
 * Shows the controls that arrange content: a paged table, a table with draggable columns, tabs
 * with their panel, and a split pane. Both tables draw on the same generated rows, but just the
 * first one is paged by the hook; the second takes the first three rows and has a pager with fixed
 * numbers. The tab, the split position and the open flag live in the component and are passed down
 * together with their setters.
 */
import { useState } from 'react'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Chip, Chips } from '../ui/controls/Chip'
import { Pager } from '../ui/controls/Pager'
import { usePages } from '../ui/controls/pages'
import { SplitPane } from '../ui/controls/SplitPane'
import { Table } from '../ui/controls/Table'
import { TabPanel } from '../ui/controls/TabPanel'
import { Tabs } from '../ui/controls/Tabs'
import { Section, Stack } from './parts'
import styles from './Gallery.module.css'

/**
 * The first title is long on purpose of layout: table cells repeat the text in their title
 * attribute, so it can still be read in full when a column is too narrow.
 */
const titles = [
  '数学-期末复习卷（三）：一元二次方程与二次函数综合练习',
  '语文-《背影》预习',
  '英语-Unit 6 单词抄写',
]
/**
 * Everything is computed from the index, so the rows are the same on each load. Index 3 gives
 * "12-21 周四 17:56:08", the first title and action, failed true and 5120 tokens. The day repeats
 * after 20 rows, but the minute runs down from 59 to 15 without repeating, which keeps the time
 * unique; it is used as the React key. More than 60 rows would push the minute below zero.
 */
const rows = Array.from({ length: 45 }, (_, at) => ({
  at: `12-${24 - (at % 20)} 周四 17:${String(59 - at).padStart(2, '0')}:08`,
  title: titles[at % 3]!,
  action: ['卷面批改 · 快批', '作业登记', '知识大纲 · 5 分钟快讲'][at % 3]!,
  failed: at % 7 === 3,
  tokens: 1280 * (at + 1),
}))

export function Layouts() {
  // The hook gets all rows and returns those to draw now, plus the props that are spread onto
  // Pager, so table and pager cannot disagree about the page.
  const { shown, pager } = usePages(rows, 6)
  // The panel shows the weekly text for "week" and the monthly text for anything else. Tabs and
  // TabPanel share the name "report", and both receive this value.
  const [tab, setTab] = useState('week')
  const [share, setShare] = useState(34)
  // Two places change this flag: the split pane itself through onOpen, and the button in the main
  // area. The button sits outside the side pane, so it stays at hand to open that pane again, and
  // its label follows the flag.
  const [open, setOpen] = useState(true)
  return (
    <>
      <Section title="表格与翻页">
        <Table
          label="操作记录"
          columns={[
            { label: '日期时间', width: 180 },
            { label: '作业名称' },
            { label: '操作', width: 200 },
            { label: '结果', width: 100 },
          ]}
        >
          {shown.map((row) => (
            <tr key={row.at}>
              <td>{row.at}</td>
              <td title={row.title}>{row.title}</td>
              <td>{row.action}</td>
              <td>
                <Badge tone={row.failed ? 'wrong' : 'right'}>{row.failed ? '失败' : '成功'}</Badge>
              </td>
            </tr>
          ))}
        </Table>
        <Pager prefix="op" {...pager} />
      </Section>
      <Section title="可以拖动列宽的表格">
        <Table
          label="调用明细"
          resize="usage-resz"
          columns={[
            { label: '时间', width: 190 },
            { label: '模块', width: 180 },
            { label: '作业', width: 300 },
            { label: 'Token', width: 110, end: true },
            { label: '说明', width: 320 },
          ]}
        >
          {rows.slice(0, 3).map((row) => (
            <tr key={row.at}>
              <td>{row.at}</td>
              <td>{row.action}</td>
              <td title={row.title}>{row.title}</td>
              <td data-end>{row.tokens.toLocaleString('zh-CN')}</td>
              <td data-off>—</td>
            </tr>
          ))}
        </Table>
        <Pager prefix="usage" short counted page={1} size={25} total={60} onValue={() => {}} />
      </Section>
      <Section title="页签和它的内容">
        <Stack tight>
          <Tabs
            id="report"
            label="学情"
            value={tab}
            onValue={setTab}
            tabs={[
              { value: 'week', label: '这一周' },
              { value: 'month', label: '这个月' },
            ]}
          />
          <TabPanel tabs="report" value={tab} className={styles.pane}>
            {tab === 'week' ? '这一周完成了 12 份作业，比上一周多 3 份。' : '这个月完成了 41 份作业。'}
          </TabPanel>
        </Stack>
      </Section>
      <Section title="分栏：拖动中间的把手，双击收起">
        <div className={styles.frame}>
          <SplitPane
            value={share}
            onValue={setShare}
            open={open}
            onOpen={setOpen}
            grip={{ 'data-act': 'cta-grip' }}
            expand={{ 'data-act': 'cta-side-expand', title: '展开试试这样问' }}
            side={
              <div className={styles.pane}>
                <Chips>
                  {['这道题考什么？', '给我一个提示', '我哪一步错了？', '再出一道类似的'].map((ask) => (
                    <Chip key={ask}>{ask}</Chip>
                  ))}
                </Chips>
              </div>
            }
          >
            <div className={styles.pane}>
              <Button onClick={() => setOpen(!open)}>{open ? '收起左栏' : '展开左栏'}</Button>
            </div>
          </SplitPane>
        </div>
      </Section>
    </>
  )
}
