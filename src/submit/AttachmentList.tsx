/*
 * Lists the files handed in with an assignment, each with its kind, size, a download and a
 * removal. Both actions run through noted under the assignment's id, which carries a progress text
 * and the outcome. Everything except a plain document also gets a player below its row.
 */
import { Download } from 'lucide-react'
import type { SubmitFile } from '../../common/records/assignment'
import { askConfirm } from '../window/overlays'
import { bridge } from '../bridge'
import { saveFile } from '../images/saveFile'
import { ChromeButton } from '../ui/chrome/ChromeButtons'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { AttachmentPlayer } from './AttachmentPlayer'
import { formatFileSize, removeFile, uploadKindLabel } from './attachments'
import { noted } from './notes'
import styles from './AttachmentList.module.css'

/**
 * Reads the stored bytes by name but saves them under the label. Both failures are thrown, so
 * noted receives a single promise that either rejects or yields the closing text.
 */
const download = (id: string, { name, label }: SubmitFile) =>
  noted(id, `正在取出「${label}」…`, async () => {
    const reply = await bridge.readUpload(name)
    if (!reply.ok) throw new Error(reply.message || '读不出这个附件')
    const saved = await saveFile(label, new Uint8Array(reply.data), '保存没成功')
    if (saved.kind === 'error') throw new Error(saved.message)
    // A save that ended neither well nor in an error yields undefined, so there is no success text
    // to give.
    return saved.kind === 'ok' ? `已保存到 ${saved.path ?? label}` : undefined
  })

/**
 * Asks before anything is noted, so a refusal leaves no progress text behind.
 */
async function remove(id: string, file: SubmitFile): Promise<void> {
  const sure = await askConfirm({
    title: '移除这个附件？',
    text: `${file.label ? `「${file.label}」` : '这个附件'}会从这份作业里移除。`,
    okText: '移除',
    danger: true,
  })
  // removeFile resolves to nothing, hence the then that supplies the closing text.
  if (sure) await noted(id, '正在移除…', () => removeFile(id, file).then(() => '已移除'))
}

export const AttachmentList = ({ id, files }: { id: string; files: readonly SubmitFile[] }) => (
  <section data-act="submit-files" aria-label="上交的附件" className={styles.files}>
    {files.map((file) => (
      <div
        key={`${file.at} ${file.name}`}
        data-act="submit-file"
        data-kind={file.kind}
        className={styles.file}
      >
        <div className={styles.row}>
          <Badge>{uploadKindLabel(file.kind)}</Badge>
          <span title={file.label} className={styles.label}>
            {file.label}
          </span>
          <span className={styles.size}>{formatFileSize(file.size)}</span>
          <Button
            size="s"
            look="plain"
            icon={<Download aria-hidden />}
            data-act="submit-file-download"
            title="另存为…（自己选位置）"
            onClick={() => void download(id, file)}
          >
            下载
          </Button>
          <ChromeButton
            data-act="submit-file-del"
            label="移除"
            title="从这份作业里移除这个附件"
            close
            onClick={() => void remove(id, file)}
          />
        </div>
        {file.kind !== 'doc' && <AttachmentPlayer file={file} />}
      </div>
    ))}
  </section>
)
