/*
 * Shows buttons in their looks, sizes and states, together with buttons that ask twice and a menu.
 * The first two sections are laid out by mapping over a list, one line for each look or size, so a
 * new entry brings a full line with it. The confirm buttons and the menu report to one shared
 * state, and the text at the end of the last section shows which action ran last.
 */
import {
  Camera,
  Ellipsis,
  ListFilter,
  Mic,
  Pencil,
  Play,
  Plus,
  Printer,
  Settings,
  Trash2,
  Volume2,
} from 'lucide-react'
import { useState } from 'react'
import { Button, IconButton } from '../ui/controls/Button'
import { ConfirmButton } from '../ui/controls/ConfirmButton'
import { Menu } from '../ui/controls/Menu'
import { Line, Section } from './parts'

export function Buttons() {
  // The read-aloud button is pressed while this is false, so it starts out unpressed; aria-pressed
  // gets the opposite value.
  const [muted, setMuted] = useState(true)
  // Holds a sentence until the first action replaces it. Clearing writes '清空', and deleting writes
  // '删除' from either the confirm button or the menu, so those two can't be told apart here.
  const [last, setLast] = useState('还没有选过')
  // 'as const' keeps the four words as literal types; as plain strings they could not index names
  // below.
  const looks = ['main', 'quiet', 'plain', 'danger'] as const
  // Needs a key for each entry of looks, since the label is read as names[look]. For 'danger' that
  // gives '删除这份作业', and the same look also swaps the play icon for the bin.
  const names = { main: '提交作业', quiet: '错题快讲', plain: '稍后再说', danger: '删除这份作业' }
  // Menu hands its trigger props to a function, which has to spread them on the button that opens
  // it. They are spread first, so the label and data-act written after them win where names clash.
  // The string 'line' stands among the item objects as an entry of its own, and the disabled item
  // still brings an onPick, which does nothing.
  return (
    <>
      <Section title="样式：主要、次要、轻、危险；常态、带图标、忙、停用">
        {looks.map((look) => (
          <Line key={look}>
            <Button look={look} data-act={`look-${look}`}>
              {names[look]}
            </Button>
            <Button look={look} icon={look === 'danger' ? <Trash2 /> : <Play />}>
              {names[look]}
            </Button>
            <Button look={look} busy>
              正在处理…
            </Button>
            <Button look={look} disabled title="请先填科目">
              {names[look]}
            </Button>
          </Line>
        ))}
      </Section>
      <Section title="大小：紧凑 32、常用 36、低年级 44">
        {(['s', 'm', 'l'] as const).map((size) => (
          <Line key={size}>
            <Button look="main" size={size} icon={<Plus />}>
              登记作业
            </Button>
            <Button size={size} icon={<Camera />}>
              拍照上传
            </Button>
            <Button size={size} look="plain">
              再想想
            </Button>
            <IconButton size={size} label="语音输入">
              <Mic />
            </IconButton>
            <IconButton size={size} look="quiet" label="打印">
              <Printer />
            </IconButton>
            <IconButton size={size} look="main" label="新增">
              <Plus />
            </IconButton>
          </Line>
        ))}
      </Section>
      <Section title="再按一次才做：3 秒内有效">
        <Line>
          <ConfirmButton
            ask="确定清空？"
            title="清空这一栏的对话（存档一起清掉）"
            askTitle="再点一次就清空（3 秒内有效）"
            onConfirm={() => setLast('清空')}
            data-act="clear"
          >
            清空
          </ConfirmButton>
          <ConfirmButton look="plain" icon={<Trash2 />} ask="确认删除？" onConfirm={() => setLast('删除')}>
            删除
          </ConfirmButton>
        </Line>
      </Section>
      <Section title="图标按钮与菜单">
        <Line>
          <IconButton label="朗读" aria-pressed={!muted} onClick={() => setMuted(!muted)}>
            <Volume2 />
          </IconButton>
          <IconButton label="改标题" title="改科目 / 改标题 / 加照片">
            <Pencil />
          </IconButton>
          <IconButton label="设置" busy>
            <Settings />
          </IconButton>
          <IconButton label="删除" disabled>
            <Trash2 />
          </IconButton>
          <Menu
            label="这份作业"
            items={[
              { label: '编辑标题和科目', icon: <Pencil />, onPick: () => setLast('编辑') },
              { label: '打印作答照片', icon: <Printer />, onPick: () => setLast('打印') },
              { label: '重新批改（还没有照片）', icon: <ListFilter />, disabled: true, onPick: () => {} },
              'line',
              { label: '删除这份作业', icon: <Trash2 />, danger: true, onPick: () => setLast('删除') },
            ]}
          >
            {(trigger) => (
              <IconButton {...trigger} label="更多" data-act="menu-open">
                <Ellipsis />
              </IconButton>
            )}
          </Menu>
          <span data-act="menu-last">{last}</span>
        </Line>
      </Section>
    </>
  )
}
