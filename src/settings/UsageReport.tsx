/*
 * Draws one answer of a token query from top to bottom: totals, the time range, a table by module
 * and the list of calls. The first three come from the summary, while the list shows the entries
 * of a single page, one UsageLine for each. It keeps no state: a page change goes out through
 * onPage, and the new rows arrive with the next answer from the owner.
 */
import type { PricedTokenEntry, TokenQueryResult } from '../../common/records/ledger'
import { dateTimeToSecond } from '../../common/time/labels'
import { Empty } from '../ui/controls/Empty'
import { Pager } from '../ui/controls/Pager'
import { Table } from '../ui/controls/Table'
import {
  countText,
  MODEL_KINDS,
  modelWithThinking,
  priceText,
  TOKEN_LOG_COLUMNS,
  yuanText,
} from './usageText'
import styles from './UsageReport.module.css'

/**
 * The page number travels beside the answer, so the owner has to keep the two in step; otherwise
 * the pager names one page while the rows belong to another.
 */
type UsageReportProps = { answer: TokenQueryResult; page: number; onPage: (page: number) => void }

/** What the calls that match the filters cost together, by module, and one by one. */
export function UsageReport({ answer, page, onPage }: UsageReportProps) {
  // The total counts matches over all pages, the entries only those on this one. With a page size
  // of 20, a total of 20 shows no pager, because 20 > 20 is false; 21 shows it.
  const { summary, entries, total, pageSize } = answer
  // The captions also serve as React keys, so no two may be alike. Counts of calls go in as they
  // are, tokens and cost as finished text.
  const figures = [
    ['总调用', summary.totalCalls],
    ['成功', summary.successCalls],
    ['失败', summary.failedCalls],
    ['总 Token', countText(summary.totalTokens)],
    ['输入 Token', countText(summary.totalPromptTokens)],
    ['输出 Token', countText(summary.totalCompletionTokens)],
    ['预估费用', yuanText(summary.totalCost)],
  ]
  // The rows keep the order of the object's own keys; nothing is sorted here. Without a module the
  // whole block is left out, heading included.
  const modules = Object.entries(summary.byCapability)
  return (
    <>
      <dl data-act="usage-summary" className={styles.figures}>
        {figures.map(([caption, figure]) => (
          <div key={caption}>
            <dt>{caption}</dt>
            <dd>{figure}</dd>
          </div>
        ))}
      </dl>
      {summary.firstTs !== null && (
        <p data-act="usage-range" className={styles.range}>
          记录区间：{dateTimeToSecond(summary.firstTs)} ~ {dateTimeToSecond(summary.lastTs)}
        </p>
      )}
      {modules.length > 0 && (
        <div data-act="usage-by-capability" className={styles.block}>
          <h4>按模块</h4>
          <Table
            label="按模块"
            columns={[
              { label: '模块' },
              { label: '调用', width: 100, end: true },
              { label: 'Token', width: 140, end: true },
              { label: '预估费用', width: 140, end: true },
            ]}
          >
            {modules.map(([name, { calls, tokens, cost }]) => (
              <tr key={name}>
                <td>{name}</td>
                <td data-end>{calls}</td>
                <td data-end>{countText(tokens)}</td>
                <td data-end>{yuanText(cost)}</td>
              </tr>
            ))}
          </Table>
        </div>
      )}
      <div className={styles.block}>
        <h4 data-act="usage-list-head">
          调用明细（共 {total} 条，本页 {entries.length} 条 · 每页 {pageSize} 条）
        </h4>
        {entries.length === 0 ? (
          <Empty art={null} title="暂无记录。使用任意一项大模型功能后，这里会出现调用明细。" />
        ) : (
          <Table label="调用明细" data-act="usage-list" resize="usage-resz" columns={TOKEN_LOG_COLUMNS}>
            {entries.map((line) => (
              <UsageLine key={line.id} line={line} />
            ))}
          </Table>
        )}
        {total > pageSize && (
          <Pager short prefix="usage" page={page} size={pageSize} total={total} onValue={onPage} />
        )}
      </div>
    </>
  )
}

/**
 * A failed call is marked on its row, by a class and in words: with the error "timeout" the last
 * cell reads 失败：timeout, without one just 失败. The `|| undefined` removes data-failed from
 * successful rows, since React would write false out as "false" and a selector for the bare
 * attribute would still match. A kind that MODEL_KINDS doesn't know is shown by its raw value.
 */
function UsageLine({ line }: { line: PricedTokenEntry }) {
  const model = modelWithThinking(line)
  return (
    <tr data-failed={!line.success || undefined}>
      <td>{dateTimeToSecond(line.ts)}</td>
      <td title={line.capability}>{line.capability}</td>
      <td>{MODEL_KINDS.find(({ key }) => key === line.kind)?.label ?? line.kind}</td>
      <td title={model}>{model}</td>
      <td>{priceText(line)}</td>
      <td data-end>{countText(line.promptTokens)}</td>
      <td data-end>{countText(line.completionTokens)}</td>
      <td data-end>{countText(line.totalTokens)}</td>
      <td data-end>{line.latencyMs}ms</td>
      <td data-end>{yuanText(line.cost)}</td>
      <td title={line.error} className={line.success ? undefined : styles.failed}>
        {line.success ? '成功' : `失败${line.error ? `：${line.error}` : ''}`}
      </td>
    </tr>
  )
}
