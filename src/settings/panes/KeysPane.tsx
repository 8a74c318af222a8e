/*
 * Lets a parent enter the keys for chat, speech and marking, with a guide above and a connection
 * test below. The fields show and edit the draft, while the badges for speech and marking and the
 * hints about kept keys go by the settings as stored. A key that was typed but not yet saved
 * therefore does not count as saved there.
 */
import { SETTING } from '../../../common/names'
import type { ReactNode } from 'react'
import { useSettings } from '../../window/settings'
import { showToast } from '../../window/toast'
import { bridge } from '../../bridge'
import { Badge } from '../../ui/controls/Badge'
import { TextField } from '../../ui/controls/TextField'
import { ConnectionTest } from '../ConnectionTest'
import { currentDraft, editDraft, useDraft } from '../draft'
import { Group, Narrow } from '../Group'
import { KeyField } from '../KeyField'
import { BULLET } from '../maskedKey'
import { ServiceLinks } from '../ServiceLinks'
import { useChatKeyMissing } from '../serviceKeys'
import type { PaneProps } from '../categories'
import styles from './KeysPane.module.css'

/**
 * Fails in two ways: the bridge may answer that nothing was opened, which points to a missing PDF
 * program, or the call itself may be rejected. Each has its own message.
 */
const openGuide = () =>
  void bridge.openVolcanoGuide().then(
    (opened) => opened || showToast('没能打开这份手册，请检查电脑上有没有能看 PDF 的软件。'),
    () => showToast('没能打开这份手册，请稍后再试。'),
  )

/** What a parent needs to know of a key that is stored already; the field itself shows only dots. */
function keptHint(value: string, stored: string | undefined): string | undefined {
  // An empty field does not mean that the key is gone, so the parent is told that the stored one
  // stays in use.
  if (!value && stored) return '留空时沿用已经保存的 Key。'
  // Without a dot the value is either empty with nothing stored, or a key that is being typed in,
  // and neither needs a hint.
  if (!value.includes(BULLET)) return undefined
  // Taking out the dots leaves the readable end of the key. A mask of dots followed by 12ab gives
  // 12ab and the bracket with it; a mask of dots alone gives an empty string, and the bracket is
  // left out.
  const end = value.replaceAll(BULLET, '')
  return `已保存${end && `（结尾是 ${end}）`}，要换就直接粘贴新的。`
}

export function KeysPane({ shown }: PaneProps) {
  // Drives the badge of the chat key and, while the pane is shown, the first focus. There false is
  // turned into undefined, because React would write a data attribute out as "false" instead of
  // omitting it.
  const missing = useChatKeyMissing()
  const stored = useSettings((settings) => settings)
  const baseUrl = useDraft((draft) => draft.llmBaseUrl)
  // An unset key becomes an empty string, which keeps the input controlled from the first render
  // on.
  const chatKey = useDraft((draft) => draft.llmApiKey) ?? ''
  const voiceKey = useDraft((draft) => draft.voiceApiKey) ?? ''
  const homework = useDraft((draft) => draft.homework)
  // Bot ID and key share one object in the draft, so a change to one must carry the other along.
  // The present draft is read at the time of the edit, botId is filled with an empty string if
  // there was none, and the patch comes last so that it wins.
  const editHomework = (patch: { botId?: string; apiKey?: string }) => {
    const now = currentDraft().homework
    editDraft({ homework: { ...now, botId: now?.botId ?? '', ...patch } })
  }
  return (
    <>
      <div className={styles.guide}>
        <p>
          还没有火山引擎账号？请先阅读
          <button type="button" data-act="open-volcano-guide" className={styles.link} onClick={openGuide}>
            《火山引擎注册及充值指导手册》
          </button>
        </p>
        <ServiceLinks scope="keys" />
      </div>
      <Group
        title="火山方舟 API（对话 / 解题 / 识图）"
        end={<State saved={!missing} missing="必填" tone="star" />}
        hint="讲解、批改和看懂作业照片都靠它。在火山方舟控制台的「API Key 管理」里创建，复制后粘贴到这里。"
      >
        <Narrow>
          <KeyField
            label="API Key"
            data-act="set-llm-key"
            data-first-focus={(shown && missing) || undefined}
            value={chatKey}
            hint={keptHint(chatKey, stored?.llmApiKey)}
            onValue={(llmApiKey) => editDraft({ llmApiKey })}
          />
          <TextField label="Base URL" readOnly value={baseUrl ?? ''} />
        </Narrow>
      </Group>
      <Group
        title={`${SETTING.speechKey}（语音识别 / 语音合成）`}
        end={<State saved={!!stored?.voiceApiKey} missing="可以以后再填" />}
        hint="开口提问和听讲解时用，是另外一把 Key。没有它也能打字提问。"
      >
        <Narrow>
          <KeyField
            label="API Key"
            data-act="set-voice-key"
            value={voiceKey}
            hint={keptHint(voiceKey, stored?.voiceApiKey)}
            onValue={(voiceApiKey) => editDraft({ voiceApiKey })}
          />
        </Narrow>
      </Group>
      <Group
        title={`${SETTING.markingKey}（联网问答 Agent）`}
        end={<State saved={!!stored?.homework?.botId && !!stored.homework.apiKey} missing="可以以后再填" />}
        hint="在试卷照片上直接打勾打叉时用。"
      >
        <Narrow>
          <TextField
            label="Bot ID"
            data-act="set-hw-bot"
            autoComplete="off"
            value={homework?.botId ?? ''}
            onValue={(botId) => editHomework({ botId })}
          />
          <KeyField
            label="API Key"
            data-act="set-hw-key"
            value={homework?.apiKey ?? ''}
            hint={keptHint(homework?.apiKey ?? '', stored?.homework?.apiKey)}
            onValue={(apiKey) => editHomework({ apiKey })}
          />
        </Narrow>
      </Group>
      <ConnectionTest shown={shown} />
    </>
  )
}

/**
 * The tone counts only while something is missing; a saved key gets the same badge everywhere.
 * Only the required chat key asks for the star.
 */
const State = (props: { saved: boolean; missing: ReactNode; tone?: 'star' }) =>
  props.saved ? (
    <Badge tone="right">已保存</Badge>
  ) : (
    <Badge tone={props.tone ?? 'neutral'}>{props.missing}</Badge>
  )
