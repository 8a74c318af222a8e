/*
 * Shows the text of a homework and lets the pupil edit it or have it read from the photos again.
 * The text comes from three places: the stream while it is being read, the stored content
 * afterwards, and a draft while he edits. The draft remembers which content it started from, and
 * saving compares that with what is stored by then. Editing can't start while text is being
 * recognised, and recognising can't start during editing or while work on the content is awaited.
 */
import { hasTab, useTypeFeatures } from '../../assignment/features'
import { BUTTONS, tabName } from '../../../common/names'
import { useEffect, useRef, useState } from 'react'
import { isOwnText, textMark } from '../../../common/assignment/ownText'
import { rewritesContent } from '../../../common/assignment/plan'
import type { Assignment } from '../../../common/records/assignment'
import { withoutEscapes } from '../../../common/text/escapes'
import { withoutUnderlines } from '../../../common/text/underlined'
import { stampAfter } from '../../../common/time/stampAfter'
import { readAssignment } from '../../assignment/stored'
import { useJobs } from '../../window/jobs'
import { askConfirm } from '../../window/overlays'
import { requestErrorText } from '../../window/requestError'
import { showToast } from '../../window/toast'
import { applyAssignmentPatch } from '../../assignment/actions'
import { useContentStream } from '../../assignment/contentStream'
import { pickTargetJob } from '../../assignment/display'
import { useWorkOn } from '../../assignment/products'
import {
  countLineKinds,
  isOptionLine,
  parseHomeworkLines,
  type HomeworkLine,
  withoutMarkup,
} from '../../assignment/homeworkLines'
import { analyzeAndReload } from '../../assignment/requests'
import { countQuestions } from '../../question/question'
import { PrintedText } from '../../rich/PrintedText'
import { stickToBottom } from '../../rich/page/scroll'
import { Button } from '../../ui/controls/Button'
import { cx } from '../../ui/controls/cx'
import { Empty } from '../../ui/controls/Empty'
import { Note } from '../../ui/controls/Note'
import { Spinner } from '../../ui/controls/Spinner'
import { TextArea } from '../../ui/controls/TextArea'
import { isKnowledgeOutdated } from '../shown'
import { setDraft, useDrafts } from './contentDrafts'
import { fromField, hasMarkedWords, inField } from './markedWords'
import styles from './ContentCard.module.css'

/**
 * Shared by the button and the sentences of the empty card, which send the pupil to it by name.
 */
const EDIT = '编辑'

/** Text may have been read from new photos since the pupil began to write. */
async function mayReplace(id: string, from: string): Promise<boolean> {
  // Reads the stored record anew, as the one on the screen may be behind. Missing content counts
  // as '', the same as in the card, so an untouched empty homework raises no question. Where the
  // record is gone there is nothing to ask about, and the outcome is left to the write that
  // follows.
  const now = await readAssignment(id)
  if (!now || (now.content ?? '') === from) return true
  return askConfirm({
    title: '作业内容刚刚更新过',
    text: '你修改的时候，照片里又识别出了新的内容。保存的话，会用你写的替换它。',
    okText: '用我写的',
    cancelText: '先不保存',
  })
}

/** The pupil's own text is replaced only when he says so; what he writes after his yes is his own again. */
async function recognise(assignment: Assignment): Promise<void> {
  // His consent is stored before the reading starts, as a mark of the very text he was asked
  // about. If he declines or the mark can't be stored, nothing is read and his text stays.
  const { id, content = '' } = assignment
  if (isOwnText(assignment)) {
    const sure = await askConfirm({
      title: '重新识别作业内容？',
      text: '现在的内容有你自己写的或改过的地方。重新识别的话，会用照片里的文字替换它。',
      okText: '重新识别',
      cancelText: '保留我写的',
    })
    if (!sure || !(await applyAssignmentPatch(id, { readText: textMark(content) }))) return
  }
  // The names are compared in order. Texts read from 1.jpg and 2.jpg with only 1.jpg left give
  // force; the same two names, or no earlier texts, don't.
  const { transcripts, images } = assignment
  // Without it, this would pass for what follows by itself when a photo was deleted, which reads none anew.
  const force = !!transcripts && transcripts.names.join('\n') !== images.before.join('\n')
  await analyzeAndReload(assignment, { force })
}

/** The text of the homework, as it is being read from the photos and afterwards. */
export function ContentCard({ assignment }: { assignment: Assignment }) {
  const { id, type, content = '', images } = assignment
  const streamed = useContentStream(id)
  // That a draft exists is what puts the card into editing. It begins with only from, and gets
  // text at the first change.
  const draft = useDrafts((drafts) => drafts[id])
  // Until something is typed, the field follows the stored content. That is why the first change
  // sets from to the content of that moment, and later ones keep it: from has to be what the pupil
  // really began with.
  const written = draft?.text ?? inField(content)
  const [saving, setSaving] = useState(false)
  const editing = draft !== undefined
  const reading = useWorkOn(assignment, 'content')
  // Narrower than awaited: with work running on a homework that has text but streams nothing,
  // recognising is false, so he may still edit, while the button to read again stays disabled.
  const recognising = streamed !== '' || (reading === 'running' && !content.trim())
  const awaited = !!reading || recognising
  // After a failure the button to recognise no longer stands out as the main one, though it can
  // still be pressed.
  const failed =
    useJobs(({ jobs }) => pickTargetJob(assignment, jobs.filter(rewritesContent))?.status) === 'failed'
  // What streams in wins over the stored text. While it consists of nothing but what
  // withoutEscapes removes, the stored text goes on showing.
  const text = withoutMarkup(withoutEscapes(streamed) || content)
  const lines = parseHomeworkLines(text)
  // A text to learn has none, and a task that is only named may have many.
  const questions = recognising ? 0 : countQuestions(text)
  const photos = images.before.length > 0
  const hasMap = hasTab(useTypeFeatures(), type, 'map')
  const outdated = hasMap && isKnowledgeOutdated(assignment)

  // The draft is dropped only once the text is stored. A refusal, a failed write or an error
  // leaves it, and the card stays in editing with his words intact.
  const save = async () => {
    // Nothing was typed, so editing just ends. Writing here would stamp the content as edited
    // although it is unchanged.
    if (draft?.text === undefined) return setDraft(id, undefined)
    setSaving(true)
    try {
      // The order matters: the question comes first, and a no skips the write, which leaves stored
      // false. fromField gets the starting text as well as his own, and line breaks are brought to
      // \n before storing.
      const stored =
        (await mayReplace(id, draft.from)) &&
        (await applyAssignmentPatch(id, {
          content: fromField(draft.text, draft.from).replace(/\r\n?/g, '\n'),
          contentEditedAt: stampAfter(assignment.board?.generatedAt),
        }))
      if (stored) setDraft(id, undefined)
    } catch (error) {
      showToast(`还没有保存：${requestErrorText(error)}`)
    }
    // Reached after an error too, as the catch above doesn't leave the function; otherwise the
    // field would stay locked and the button busy.
    setSaving(false)
  }

  return (
    <section className={styles.card}>
      <header className={styles.head}>
        <h4>作业内容</h4>
        <span data-act="content-card-status" role="status" className={styles.status}>
          {recognising && <Spinner />}
          {recognising
            ? '识别中…'
            : text
              ? `${questions ? `${questions} 道题 · ` : ''}${withoutUnderlines(text).length} 字`
              : '还没有内容'}
        </span>
        {editing ? (
          <>
            <Button
              size="s"
              data-act="content-edit-cancel"
              disabled={saving}
              onClick={() => setDraft(id, undefined)}
            >
              取消
            </Button>
            <Button
              size="s"
              look="main"
              data-act="content-edit-save"
              busy={saving}
              onClick={() => void save()}
            >
              保存
            </Button>
          </>
        ) : (
          <Button
            size="s"
            look="plain"
            data-act="content-edit"
            disabled={recognising}
            title={
              recognising ? '识别中不能编辑——识别结果还在往里写，改完会被覆盖' : '手动修改这份作业的题目原文'
            }
            onClick={() => setDraft(id, { from: content })}
          >
            {EDIT}
          </Button>
        )}
        <Button
          size="s"
          look={photos && !text && !editing && !failed ? 'main' : 'plain'}
          data-act="content-recognize"
          disabled={!photos || editing || awaited}
          title={
            editing
              ? '正在编辑，先保存或取消'
              : awaited
                ? '这份作业还在识别和整理，做完了才能重新来一次'
                : photos
                  ? '手动触发作业内容识别（重新识别照片里的题目原文）'
                  : '请先上传作业照片'
          }
          onClick={() => void recognise(assignment)}
        >
          {BUTTONS.recognize}
        </Button>
      </header>
      {editing ? (
        <>
          <TextArea
            autoFocus
            aria-label="题目原文"
            data-act="content-edit-area"
            spellCheck={false}
            readOnly={saving}
            rows={Math.min(24, Math.max(8, written.split('\n').length + 2))}
            placeholder="把照片里的题目原文贴进来，或者在这里直接改写。空一行算分段。"
            value={written}
            onValue={(text) => setDraft(id, { text, from: draft.text === undefined ? content : draft.from })}
          />
          <p data-act="content-edit-tip" className={styles.status}>
            保存后<b>不会</b>自动重跑知识大纲。背诵作业按<b>空行</b>分段，一段一段背。
            {hasMarkedWords(draft.from) && '〖　〗里是题目加了点或画了线的字词。'}
          </p>
        </>
      ) : text && (!recognising || lines.some(({ kind }) => kind !== 'page')) ? (
        <Lines lines={lines} growing={recognising} />
      ) : (
        <Empty
          data-act="content-card-empty"
          title={recognising ? '正在看照片' : awaited ? '等着看照片' : '还没有题目'}
          text={
            awaited
              ? '识别出来的题目会一行一行出现在这里。'
              : photos
                ? `点「${BUTTONS.recognize}」把照片里的题目读出来，或者直接点「${EDIT}」自己写进去。`
                : `还没有内容。上传照片后点「${BUTTONS.recognize}」，或者直接点「${EDIT}」自己写进去。`
          }
        />
      )}
      {!editing && outdated && (
        <Note data-act="content-stale">
          {`作业内容改过了。${tabName('map', type)}里的思维导图、知识清单是按改之前的内容生成的——需要的话去那一页点「${BUTTONS.generate}」。`}
        </Note>
      )}
    </section>
  )
}

/**
 * The text line by line, styled by kind; a plain line that looks like an option gets the style of
 * one.
 */
function Lines({ lines, growing }: { lines: readonly HomeworkLine[]; growing: boolean }) {
  const body = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Keeps the newest lines in view only while text is arriving. Afterwards the pupil's own
    // scroll position is left alone.
    if (growing && body.current) stickToBottom(body.current)
  }, [lines, growing])
  // Page lines are shown only from two pages on; with a single page such a line is left out.
  const pages = countLineKinds(lines).page > 1
  return (
    <div ref={body} data-act="content-card-body" className={cx(styles.lines, growing && styles.growing)}>
      {lines.map(({ kind, text }, at) =>
        kind === 'page' && !pages ? null : (
          <p key={at} className={styles[kind === 'text' && isOptionLine(text) ? 'option' : kind]}>
            <PrintedText text={text} />
          </p>
        ),
      )}
    </div>
  )
}
