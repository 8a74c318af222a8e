/*
 * Shows the controls for typing and setting values, from single lines of text to selects, numbers,
 * a slider and search. Most fields start from a default and keep what is typed themselves; the
 * search text, the cost and the speed live in the state of Fields and go round through their
 * setters. The same subject options fill every select, and the last line repeats two fields in
 * each size to compare their heights.
 */
import { UserRound } from 'lucide-react'
import { useState } from 'react'
import { NumberField } from '../ui/controls/NumberField'
import { SearchField } from '../ui/controls/SearchField'
import { Select } from '../ui/controls/Select'
import { Slider } from '../ui/controls/Slider'
import { TextArea } from '../ui/controls/TextArea'
import { TextField } from '../ui/controls/TextField'
import { Columns, Line, Section } from './parts'

/**
 * Each name is the key, the text and, with no value attribute, also the value of its option. Names
 * must therefore differ, and a defaultValue such as '数学' has to match one exactly. The last one is
 * long to try the width.
 */
const subjects = ['语文', '数学', '英语', '物理', '化学', '道德与法治', '信息科技与综合实践活动']

/**
 * Called as a function and not used as an element, so a Select gets the option elements themselves
 * as children. A hook in here would count as one of Fields.
 */
const Subjects = () => subjects.map((subject) => <option key={subject}>{subject}</option>)

export function Fields() {
  const [query, setQuery] = useState('一元二次方程')
  // Starts inside the limits of its field, 1 to 999. The disabled number field next to it is fixed
  // at 0 and shares nothing with this.
  const [cost, setCost] = useState(10)
  // Kept in hundredths: 110 is shown as '1.1 倍'. Steps of 10 between 50 and 200 give 0.5 to 2.0,
  // so one decimal loses nothing; a finer step would need more.
  const [speed, setSpeed] = useState(110)
  // The long text of the first TextArea stands in braces because a quoted JSX attribute doesn't
  // read '\n' as a line break.
  return (
    <>
      <Section title="一行文字">
        <Columns>
          <TextField label="标题" placeholder="如：第三单元测试卷" />
          <TextField label="标题" defaultValue="期末复习卷（三）" required hint="会显示在作业卡片上" />
          <TextField
            label="昵称"
            defaultValue="小明小明小明小明小明小明小明小明小"
            error="昵称最多 16 个字，请删掉一些。"
          />
          <TextField label="昵称" icon={<UserRound />} placeholder="填姓名或昵称，如：小明" />
          <TextField label="类型码" defaultValue="paper_2" disabled />
          <TextField label="设备编号" defaultValue="PM-2026-0417" readOnly />
        </Columns>
      </Section>
      <Section title="选择、数字、滑块">
        <Columns>
          <Select label="科目" defaultValue="数学" data-act="subject">
            {Subjects()}
          </Select>
          <Select label="科目" defaultValue="" error="请先填科目。">
            <option value="">选择科目…</option>
            {Subjects()}
          </Select>
          <Select label="科目" defaultValue="信息科技与综合实践活动" disabled>
            {Subjects()}
          </Select>
          <NumberField
            label="抽一次要用"
            value={cost}
            onValue={setCost}
            min={1}
            max={999}
            unit="颗星"
            data-act="cost"
          />
          <NumberField label="计划时长" value={0} onValue={() => {}} min={0} disabled unit="分钟" />
          <Slider
            label="朗读速度"
            value={speed}
            onValue={setSpeed}
            min={50}
            max={200}
            step={10}
            shown={`${(speed / 100).toFixed(1)} 倍`}
          />
        </Columns>
      </Section>
      <Section title="多行与搜索">
        <Columns two>
          <TextArea
            label="自我总结"
            defaultValue={
              '两个数相乘等于 0，其中任何一个都可能是 0。\n下次先把每一种情况写出来，再代回原式检验。'
            }
          />
          <TextArea label="作业内容" placeholder="写下老师布置的内容" error="先写好作业内容，再提交登记。" />
        </Columns>
        <Line>
          <SearchField
            value={query}
            onValue={setQuery}
            placeholder="搜题目 / 错因 / 知识点"
            data-act="search"
          />
        </Line>
        <Line>
          {(['s', 'm', 'l'] as const).map((size) => (
            <Line key={size}>
              <span>
                <TextField size={size} aria-label="标题" placeholder="标题（可留空）" />
              </span>
              <span>
                <Select size={size} aria-label="科目">
                  {Subjects()}
                </Select>
              </span>
            </Line>
          ))}
        </Line>
      </Section>
    </>
  )
}
