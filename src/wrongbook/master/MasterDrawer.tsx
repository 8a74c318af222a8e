import { useCallback, useMemo } from 'react'
import { useStore } from 'zustand'
import { PageQaDrawer, type PageQaDrawerProps } from '../../ask/PageQaDrawer'
import { talkOf, usePageChat } from '../../ask/usePageChat'
import { DockPanel } from '../../ui/floating/DockPanel'
import { masterMaterial } from './material'
import type { MasterStudy } from './MasterStudy'
import type { MasterPage } from './prompts'

const BLOCK = 'lesson'
const NO_PAGE = '这一页的讲解还没出来，等它讲完再来问。'

type MasterDrawerProps = {
  study: MasterStudy
  page: MasterPage
  prefill: PageQaDrawerProps['prefill']
  onClose: () => void
}

/**
 * Questions about the page that is open; the three pages of a question share one conversation. A new marking makes new
 * items and numbers them anew, so the question itself is what tells the conversations apart.
 */
export function MasterDrawer({ study, page, prefill, onClose }: MasterDrawerProps) {
  const { item, whole, talkHash } = study
  const { assignmentId, question, subject } = item
  const { id, createdAt } = item.first ?? item
  const record = useMemo(
    () => ({
      id: `wrongmaster:${assignmentId}-${talkHash}`,
      subject,
      title: `${question || '未标号'} · 学透这道题`,
    }),
    [assignmentId, talkHash, subject, question],
  )
  const earlier = useMemo(() => ({ id: `wrongmaster:${id}`, since: createdAt }), [id, createdAt])
  // What is shown changes when a page begins or ends, and not with each word; a question takes the newest text.
  const written = useStore(study.state, (pages) =>
    pages[page].running ? !!pages[page].text : pages[page].text,
  )
  const materialFor = useCallback(
    (asked?: string) =>
      written ? masterMaterial(item, whole, page, study.state.getState()[page].text, asked) : undefined,
    [written, study, item, whole, page],
  )
  const chat = usePageChat(record, BLOCK, undefined, {
    materialFor,
    emptyError: NO_PAGE,
    earlier,
  })
  return (
    <DockPanel act="wm-ask" onClose={onClose}>
      <PageQaDrawer
        {...talkOf(chat)}
        block={BLOCK}
        voiceKey={`kb:${record.id}::${BLOCK}`}
        prefill={prefill}
        headingTitle="本页答疑"
        hideHeader
        emptyHint={NO_PAGE}
        onClose={onClose}
      />
    </DockPanel>
  )
}
