/*
 * Shows the recorded token use for a chosen day, kind, module and state, and can clear the
 * records. The filter is local state and the prices come from the settings draft; together they
 * form the query and, as JSON, the key that ties an answer to its question. The filter fields go
 * through `narrow`, which returns to page 1, while turning pages changes the page alone. Clearing
 * asks first, deletes over the bridge and then reads again.
 */
import { useState } from 'react'
import { todayStr } from '../../../common/time/date'
import { askConfirm } from '../../window/overlays'
import { useReading } from '../../window/keepReading'
import { showToast } from '../../window/toast'
import { bridge, plainMessage } from '../../bridge'
import { Button } from '../../ui/controls/Button'
import { DateField } from '../../ui/controls/DateField'
import { Problem } from '../../ui/controls/Note'
import { Select } from '../../ui/controls/Select'
import { Busy } from '../../ui/controls/Spinner'
import type { PaneProps } from '../categories'
import { useDraft } from '../draft'
import { Group } from '../Group'
import { ServiceLinks } from '../ServiceLinks'
import { UsageReport } from '../UsageReport'
import { MODEL_KINDS, usageQuery, type UsageFilter } from '../usageText'
import styles from './UsagePane.module.css'

/**
 * The day is missing here because it is taken when the pane mounts; fixed at module load, it could
 * be a day that has long passed.
 */
const everything = { kind: '', capability: '', status: 'all', page: 1 } as const

export function UsagePane({ shown }: PaneProps) {
  const prices = useDraft((draft) => draft.prices)
  const [filter, setFilter] = useState<UsageFilter>(() => ({ ...everything, day: todayStr() }))
  // `page: 1` is set because page 7 of one filter may not exist under another. The updater form
  // starts from the latest filter, which matters in `clear`, where this runs after waiting for the
  // user and the bridge.
  const narrow = (patch: Partial<UsageFilter>) => setFilter((now) => ({ ...now, page: 1, ...patch }))

  // Equal filters and prices give an equal string even if the objects are new. The reading stores
  // it beside the answer, which decides what stays after a failure: if "all" was answered and
  // "fail" then breaks, the keys differ and the old figures go; if a refresh of "all" breaks, they
  // match and the figures stay.
  const about = JSON.stringify([filter, prices])
  const {
    value: read,
    problem,
    refresh,
  } = useReading(
    '用量记录',
    async () => ({ about, answer: await bridge.tokenQuery(usageQuery(filter), prices) }),
    { shown, about },
  )
  // While the next figures are on their way the last ones stay; below a failure they would pass for those asked for.
  const answer = problem && read?.about !== about ? undefined : read?.answer

  const clear = async () => {
    const sure = await askConfirm({
      title: '清空用量记录',
      text: '确定要清空全部 Token 消耗明细吗？这会删除最近 2 个月的所有调用记录，清空后无法恢复。',
      okText: '清空',
      cancelText: '再想想',
      danger: true,
    })
    if (!sure) return
    // A failure is told but does not return: the records are read again either way, so the pane
    // shows what is really stored.
    try {
      await bridge.tokenClear()
    } catch (error) {
      showToast(`没能清空：${plainMessage(error)}`)
    }
    // The chosen module may have no records left, so this choice goes back to all of them; day,
    // kind and state stay.
    narrow({ capability: '' })
    // Needed beside `narrow`: with no module chosen and page 1 open, the key is the same as
    // before, and nothing else would ask for the figures again.
    void refresh()
  }

  const { capability } = filter
  // Taken from `read`, not from `answer`, so the modules can still be chosen below a failure that
  // hides the figures. A chosen module missing from them is put in front, as the select would
  // otherwise have no option for its own value.
  const modules = read?.answer.capabilities ?? []
  return (
    <Group
      title="用量·Token 消耗（仅保留2个月的记录）"
      hint="只统计当前用户。费用按公开单价估算，实际扣费以费用中心为准。"
    >
      <ServiceLinks scope="usage" />
      <div data-act="usage-filters" className={styles.filters}>
        <DateField label="日期" size="s" value={filter.day} onValue={(day) => narrow({ day })} />
        <Select
          label="类别"
          size="s"
          data-act="usage-kind"
          value={filter.kind}
          onValue={(kind) => narrow({ kind })}
        >
          <option value="">全部</option>
          {MODEL_KINDS.map(({ key, label }) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </Select>
        <Select
          label="模块"
          size="s"
          data-act="usage-capability"
          value={capability}
          onValue={(next) => narrow({ capability: next })}
        >
          <option value="">全部</option>
          {(capability && !modules.includes(capability) ? [capability, ...modules] : modules).map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
        <Select
          label="状态"
          size="s"
          data-act="usage-status"
          value={filter.status}
          onValue={(status) => narrow({ status: status as UsageFilter['status'] })}
        >
          <option value="all">全部</option>
          <option value="ok">成功</option>
          <option value="fail">失败</option>
        </Select>
        <Button size="s" look="plain" data-act="usage-clear" onClick={() => void clear()}>
          清空记录
        </Button>
      </div>
      {problem && <Problem data-act="usage-unread">{problem}</Problem>}
      {answer ? (
        <UsageReport answer={answer} page={filter.page} onPage={(page) => setFilter({ ...filter, page })} />
      ) : (
        !problem && <Busy>读取中…</Busy>
      )}
    </Group>
  )
}
