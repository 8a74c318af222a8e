/*
 * Runs the report room: it decides how many days a question covers, has `reportTalk` ask it, and
 * shows the talk with its notices and input. A chosen question brings its own days, while a typed
 * one takes them from its words, from the question before or from the chosen one. When a typed
 * question could not be sent, its text returns to the input and all records may be offered. The
 * messages live in `reportTalk` and outlast the room; the period, the choice and the texts handed
 * to the input are state of this component and start anew with each visit.
 */
import { useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import type { ReportPreset } from '../../common/records/settings'
import { dayStr } from '../../common/time/days'
import type { HandedText } from '../chat/ChatInputBar'
import { ClearTalk, TalkRoom, talkSide } from '../chat/TalkRoom'
import type { ChatMessage } from '../conversation/messages'
import { useEscape } from '../ui/layers/useEscape'
import { dictation } from '../voice/dictation'
import { useVoiceSurface } from '../voice/hooks'
import { useNow } from '../window/clock'
import { goHome } from '../window/navigation'
import { askConfirm } from '../window/overlays'
import { useSettings } from '../window/settings'
import { useWrongBook } from '../wrongbook/items'
import { FirstQuestions } from './FirstQuestions'
import { goesOn, lastNamed, periodIn } from './period'
import { DEFAULT_PRESET_DAYS, mergePresets } from './presets'
import { PresetSide } from './PresetSide'
import { countFacts, factsFor, readReportRecords, useReportRecords } from './records'
import { reportDraft, ReportInput } from './ReportInput'
import { ReportLedgers } from './ReportLedgers'
import { ReportMessages } from './ReportMessages'
import { ReportNotices } from './ReportNotices'
import styles from './ReportRoom.module.css'
import { REPORT_VOICE_KEY, reportTalk } from './ReportTalk'
import { scopeText } from './segments'

/**
 * Made once for the module, not once per visit, and also set from outside a render when the side
 * is closed.
 */
const useSide = talkSide()

const askSpeaker = (text: string) =>
  askConfirm({ title: '扬声器正被另一处用着', text, okText: '继续（中断那边）' })

/** What a question looks at that names no time: as much as the one chosen before, but never only a day or a week. */
const usualDays = ({ days }: Pick<ReportPreset, 'days'> = { days: DEFAULT_PRESET_DAYS }): number =>
  days && Math.max(days, DEFAULT_PRESET_DAYS)

/** Where pupil and parent ask how the learning goes, and get an answer that stands on counted records. */
export function ReportRoom() {
  const stored = useSettings((settings) => settings?.reportPresets)
  const presets = useMemo(() => mergePresets(stored), [stored])
  const [selectedId, setSelectedId] = useState('')
  // Undefined while nothing is chosen, and also when the chosen question is no longer in the list;
  // `usualDays` then takes its default.
  const selected = presets.find(({ id }) => id === selectedId)
  const [prefill, setPrefill] = useState<HandedText>()
  // `seq` grows with each call, so handing over the same text twice still gives a new value.
  // `adds` is set for text selected in a message and left false where a question is put back.
  const hand = (text: string, adds = false) =>
    setPrefill((before) => ({ text, seq: (before?.seq ?? 0) + 1, adds }))

  const running = useStore(reportTalk.state, (talk) => talk.running)
  // A failed reading counts as well, or the first questions would stay hidden for as long as the
  // earlier talk cannot be read.
  const loaded = useStore(reportTalk.state, (talk) => talk.loaded || !!talk.unread)
  const begun = useStore(reportTalk.state, ({ messages }) => messages.length > 0)
  const [said, setSaid] = useState<HandedText>({ text: '', seq: 0 })
  const listening = dictation({
    // An empty result becomes a notice and leaves the text said before as it is.
    onText: (text) =>
      text ? setSaid(({ seq }) => ({ text, seq: seq + 1 })) : reportTalk.say('没听清，再点一次说一遍吧。'),
    onProblem: (problem) => reportTalk.say(problem),
  })
  const voice = useVoiceSurface(REPORT_VOICE_KEY, listening)
  const { speaker } = voice.surface
  const read = ({ text, id }: ChatMessage) => {
    // The microphone would only hear what is read.
    if (voice.surface.recorder.active) void voice.surface.toggleMic()
    void speaker.toggle(text, id, askSpeaker)
  }

  // Before anything can be pressed, which would be answered from the records of the last visit.
  useLayoutEffect(() => {
    readReportRecords()
    void reportTalk.load()
    // Leaving stops a running answer and saves what has come; the talk itself stays in memory.
    return () => reportTalk.leave()
  }, [])
  useEscape(goHome, 'modal')

  // The facts go along as a function, so they are counted only once the talk has accepted the
  // question. The talk keeps the result for a continuation.
  const ask = (text: string, days: number, until?: string) => {
    speaker.stop()
    return reportTalk.ask(text, () => factsFor(days, until))
  }
  // Serves both the scope in the heading and the next question that goes on with this one. 0
  // stands for all records.
  const [days, setDays] = useState(DEFAULT_PRESET_DAYS)
  const [until, setUntil] = useState('')
  // Doesn't go through `askTyped`: there is no typed text to give back, and no wider period is
  // offered.
  const askPreset = (preset: ReportPreset) => {
    setSelectedId(preset.id)
    setDays(preset.days)
    setUntil('')
    setNarrow('')
    void ask(preset.question, preset.days)
  }
  const [narrow, setNarrow] = useState('')
  const askTyped = async (text: string, days: number, until?: string) => {
    // True means that the question was sent, even if its answer then failed. False comes from an
    // empty text, an answer still running or a period without records.
    if (await ask(text, days, until)) return
    // What could not be asked is not to be typed again.
    hand(text)
    // With 0 days everything was already looked at, so the second count is skipped.
    const wider = days > 0 && !(await factsFor(0)).empty
    // Stores the very notice that the talk shows now, since `ReportNotices` compares the two. It
    // is read from the store because the values of this render are older than the wait.
    setNarrow(wider ? reportTalk.state.getState().notice : '')
  }
  const chips = { selectedId, busy: running, onAsk: askPreset }

  return (
    <TalkRoom
      data-act="report"
      name="report"
      prefix="rp"
      title="学情分析"
      tip={
        <>
          <Scope days={days} />
          时常评估学习情况，采取提升措施！
        </>
      }
      useSide={useSide}
      side={
        <PresetSide
          {...chips}
          presets={presets}
          onNotice={(text) => reportTalk.say(text)}
          onClose={() => useSide.setState({ open: false })}
        />
      }
      expandTitle="展开常用问题"
      tools={
        <>
          <ReportLedgers />
          {begun && <ClearTalk data-act="report-clear" onClear={() => void reportTalk.clear()} />}
        </>
      }
      foot={
        <>
          <ReportNotices
            narrow={narrow}
            onWiden={() => {
              // Read before the next line hands over an empty text to replace it.
              const text = reportDraft()
              hand('')
              setDays(0)
              void askTyped(text, 0)
            }}
          />
          <ReportInput
            running={running}
            prefill={prefill}
            voiceAppend={said}
            voice={voice}
            onSend={(text) => {
              const own = periodIn(text, dayStr())
              // Compared with undefined, not tested for truth, so that a period of 0 would still
              // count as named.
              const goes = own === undefined && goesOn(text)
              // A named period wins, then the one before for a question that goes on, then the
              // usual one. With 30 as the default, a chosen question of 180 days gives 180, one of
              // 1 day gives 30, and one of 0 stays at 0.
              const asked = own ?? (goes ? days : usualDays(selected))
              const last = goes ? until : lastNamed(text, dayStr())
              setDays(asked)
              setUntil(last)
              // The values are passed on directly, because the state set just above is not visible
              // until the next render.
              void askTyped(text, asked, last)
            }}
          />
        </>
      }
    >
      {begun ? (
        <ReportMessages speakingId={voice.speakingId} onSpeak={read} onSelAsk={(text) => hand(text, true)} />
      ) : (
        loaded && <FirstQuestions onAsk={askPreset} />
      )}
    </TalkRoom>
  )
}

/** How far back the last question reached, and on how much its answer stands. */
function Scope({ days }: { days: number }) {
  const records = useReportRecords()
  const wrong = useWrongBook(({ items }) => items)
  // Reduced to the day, so a tick of the clock leaves the memo below valid until the date changes.
  const today = dayStr(useNow())
  const ready = records.state === 'ready'
  // While new records are on their way, counting the old ones would only hold them up.
  const total = useMemo(
    () => ready && countFacts(records, wrong, days, { now: today }).total,
    [ready, records, wrong, days, today],
  )
  // The total is false until the records are ready, and only then is it left out; a real 0 is
  // shown.
  return (
    <b data-act="report-scope" title="这一栏发给模型的事实清单范围" className={styles.scope}>
      {scopeText(days)}
      {total !== false && ` · ${total} 条`}
    </b>
  )
}
