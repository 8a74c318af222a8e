import { MessageCircleQuestion } from 'lucide-react'
import type { Assignment } from '../../common/records/assignment'
import { PageQaDrawer, type PageQaDrawerProps } from '../ask/PageQaDrawer'
import { talkOf, usePageChat } from '../ask/usePageChat'
import { Button } from '../ui/controls/Button'
import { Counter } from '../ui/controls/Badge'
import { DockPanel } from '../ui/floating/DockPanel'

const BLOCK = 'map'

/** What a map is asked about by: it has the form of an assignment and is never stored. */
export type AskedMap = Pick<Assignment, 'id' | 'subject' | 'title' | 'board'>

type AskDrawerProps = {
  asked: AskedMap
  prefill: PageQaDrawerProps['prefill']
  onClose: () => void
}

/** The conversation about the map on the stage; each week of each subject has its own. */
export function AskDrawer({ asked, prefill, onClose }: AskDrawerProps) {
  const chat = usePageChat(asked, BLOCK)
  return (
    <DockPanel act="kb-ask" onClose={onClose}>
      <PageQaDrawer
        {...talkOf(chat)}
        block={BLOCK}
        hideHeader
        voiceKey={`kb:${asked.id}::${BLOCK}`}
        prefill={prefill}
        onClose={onClose}
      />
    </DockPanel>
  )
}

type AskButtonProps = { asked: AskedMap | undefined; title: string; open: boolean; onOpen: () => void }

/** Opens that conversation, and tells how much has been said in it. */
export function AskButton({ asked, title, open, onOpen }: AskButtonProps) {
  const said = usePageChat(asked, undefined).discussions[BLOCK] ?? 0
  return (
    <Button
      icon={<MessageCircleQuestion aria-hidden />}
      data-act="kbv-ask"
      data-said={said}
      aria-pressed={open}
      disabled={!asked}
      title={said ? `${title}\n已经聊了 ${said} 句` : title}
      end={<Counter calm n={said} />}
      onClick={onOpen}
    >
      本页答疑
    </Button>
  )
}
