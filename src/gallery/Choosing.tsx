/*
 * Shows the controls for picking one or several things: tabs, segments, chips, cards, dates,
 * checkboxes and switches. Controls that can be tried out get their value from state in Choosing
 * and hand the new one back through a setter, so a pick shows only after a render. Others are
 * fixed or keep their own state from a default. One list of marked days serves the calendar and
 * both date fields.
 */
import { BookOpen, FileText, X } from 'lucide-react'
import { useState } from 'react'
import { Calendar } from '../ui/controls/Calendar'
import { Checkbox } from '../ui/controls/Checkbox'
import { Chip, Chips } from '../ui/controls/Chip'
import { ChoiceCards } from '../ui/controls/ChoiceCards'
import { DateField } from '../ui/controls/DateField'
import { Segmented } from '../ui/controls/Segmented'
import { Switch } from '../ui/controls/Switch'
import { Tabs } from '../ui/controls/Tabs'
import { Columns, Line, Section, Stack } from './parts'

/**
 * Days are padded to two digits so that the dates have the same form as the chosen day: 2 becomes
 * '2026-12-02' with allDone true, while 9 becomes '2026-12-09' with allDone false. Only the 9th
 * and the 22nd have something left to do.
 */
const marks = [2, 3, 7, 8, 9, 14, 15, 16, 21, 22, 24].map((day) => ({
  date: `2026-12-${String(day).padStart(2, '0')}`,
  allDone: day !== 9 && day !== 22,
}))

export function Choosing() {
  // Has to be the value of one of the tabs below, not its label; 'lesson' is the fourth one, which
  // also carries a count.
  const [tab, setTab] = useState('lesson')
  // Drives the first Segmented only. The small one beside it is held at 'quick' with a handler
  // that does nothing, so picking there changes no state.
  const [state, setState] = useState('open')
  // Compared with the chip's own text, so it has to be spelt as in the list. Exactly one of those
  // five chips is on at a time; '全部' is a name like the others and doesn't switch them all on.
  const [subject, setSubject] = useState('数学')
  // Starts at the first card. 'recite' is disabled, which leaves 'alone' and 'coach' to switch
  // between.
  const [way, setWay] = useState('alone')
  // Shared by the calendar and the end date field, so a day picked in one moves the other too. The
  // 24th is also among the marks, which shows a chosen day and a mark on the same cell.
  const [day, setDay] = useState('2026-12-24')
  // Belongs to the start date field alone, so picking there leaves the calendar as it is.
  const [from, setFrom] = useState('')
  return (
    <>
      <Section title="页签与分段">
        <Tabs
          label="作业看板"
          value={tab}
          onValue={setTab}
          tabs={[
            { value: 'content', label: '作业内容', 'data-act': 'tab-content' },
            { value: 'map', label: '知识大纲' },
            { value: 'companion', label: '开始做作业', disabled: true },
            { value: 'lesson', label: '作后检查', count: 3 },
            { value: 'weak', label: '薄弱总结', count: 128 },
          ]}
        />
        <Line>
          <Segmented
            label="状态"
            value={state}
            onValue={setState}
            choices={[
              { value: '', label: '全部' },
              { value: 'open', label: '待复习', 'data-act': 'seg-open' },
              { value: 'mastered', label: '已掌握' },
              { value: 'ignored', label: '已忽略', disabled: true },
            ]}
          />
          <Segmented
            size="s"
            label="回答版本"
            value="quick"
            onValue={() => {}}
            choices={[
              { value: 'quick', label: '快速版' },
              { value: 'deep', label: '深度版' },
            ]}
          />
        </Line>
        <Chips role="group" aria-label="科目">
          {['全部', '语文', '数学', '英语', '道德与法治'].map((name) => (
            <Chip key={name} on={name === subject} onClick={() => setSubject(name)}>
              {name}
            </Chip>
          ))}
          <Chip icon={<X size={14} />}>仅看《期末复习卷（三）：一元二次方程与二次函数综合练习》</Chip>
          <Chip disabled>高效记忆方法</Chip>
        </Chips>
        <Chips role="group" aria-label="类型">
          <Chip large on icon={<FileText />}>
            试卷/练习
          </Chip>
          <Chip large on={false} icon={<BookOpen />}>
            阅读
          </Chip>
        </Chips>
      </Section>
      <Section title="带说明的选项">
        <ChoiceCards
          label="做作业方式"
          value={way}
          onValue={setWay}
          choices={[
            { value: 'alone', label: '独立完成', more: <span>独自完成后再答疑。</span> },
            { value: 'coach', label: '边做边问', more: <span>边做边问即刻消除知识盲点。</span> },
            {
              value: 'recite',
              label: '背诵工作台',
              more: <span>生成遮罩记忆法工作台。</span>,
              disabled: true,
            },
          ]}
        />
      </Section>
      <Columns two>
        <Section title="日历：实心点为全部完成，空心点为有未完成">
          <Calendar data-inline="1" value={day} onValue={setDay} marks={marks} />
        </Section>
        <Section title="日期、勾选、开关">
          <Line>
            <DateField
              aria-label="起始日期"
              value={from}
              onValue={setFrom}
              marks={marks}
              data-act="date-from"
            />
            至
            <DateField aria-label="结束日期" value={day} onValue={setDay} marks={marks} />
          </Line>
          <Stack tight>
            <Checkbox label="思维导图" defaultChecked />
            <Checkbox label="登记前已做完（直接检查）" />
            <Checkbox
              label="全部知识大纲"
              ref={(box) => {
                // A half-checked box exists only as a DOM property, with no HTML attribute for it,
                // so it has to be set on the element itself. React passes null when it lets go of
                // a ref, hence the check.
                if (box) box.indeterminate = true
              }}
            />
            <Checkbox label="须上传作答照片才能标记完成" checked disabled readOnly />
          </Stack>
          <Stack tight>
            <Switch label="开机时启动" defaultChecked data-act="autostart" />
            <Switch label="把作后照片发送到家长微信端" hint="家长可以保存到相册，也可以转发" />
            <Switch label="自动更新" disabled />
          </Stack>
        </Section>
      </Columns>
    </>
  )
}
