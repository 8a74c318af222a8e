/*
 * Runs the connection test from the settings and shows what came of it. A press saves the draft,
 * calls the bridge and keeps the answer in state, from which Result draws the verdict, the advice
 * and one line for each item tried. A save or call that fails is turned into a result too, so it
 * is shown in the same panel.
 */
import { BUTTONS, SETTING } from '../../common/names'
import { useEffect, useRef, useState } from 'react'
import type { ConnectionTestResult } from '../../common/records/settings'
import { useSettings } from '../window/settings'
import { bridge, plainMessage } from '../bridge'
import { adviceFor } from '../window/serviceFailures'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { Panel } from '../ui/controls/Panel'
import { Busy } from '../ui/controls/Spinner'
import { clearSaveProblem, saveDraftNow } from './draft'
import { Line } from './Group'
import styles from './ConnectionTest.module.css'

/**
 * Saving and testing share one try: if the save is rejected the test isn't called, and either
 * failure comes back as a single failed item.
 */
async function runConnectionTest(): Promise<ConnectionTestResult> {
  clearSaveProblem()
  try {
    // The keys that were just typed are the ones to test.
    await saveDraftNow()
    // Without the await a rejected call would leave the function past the catch below.
    return await bridge.testConnection()
  } catch (error) {
    return { ok: false, items: [{ name: '测试异常', ok: false, message: plainMessage(error) }] }
  }
}

/** Real calls with the keys above, so that a parent sees whether everything works. */
export function ConnectionTest({ shown }: { shown: boolean }) {
  const [testing, setTesting] = useState(false)
  // Undefined before the first test and again while one runs.
  const [result, setResult] = useState<ConnectionTestResult>()
  const told = useRef<HTMLDivElement>(null)
  // It comes below the last key, and may come while another category is looked at.
  useEffect(() => {
    // With 'nearest' nothing moves if the result is already in view. It runs again whenever the
    // category is returned to with a result there.
    if (shown && result) told.current?.scrollIntoView({ block: 'nearest' })
  }, [shown, result])
  const test = async () => {
    setTesting(true)
    // The old verdict goes first, so that it can't be taken for that of the running test.
    setResult(undefined)
    setResult(await runConnectionTest())
    setTesting(false)
  }
  return (
    <>
      <div ref={told} className={styles.told}>
        {result && <Result {...result} />}
      </div>
      <Line className={styles.test}>
        <Button look="main" data-act="set-test" disabled={testing} onClick={() => void test()}>
          {testing ? '测试中…' : BUTTONS.testConnection}
        </Button>
        {testing ? (
          <Busy>正在用这些密钥真实地对话、识图和说话，可能要半分钟…</Busy>
        ) : (
          <span>填好后点一下，看看能不能用。只花很少的用量。</span>
        )}
      </Line>
    </>
  )
}

function Result({ ok, items }: ConnectionTestResult) {
  const withoutVoice = useSettings((settings) => !settings?.voiceApiKey?.trim())
  const withMarking = useSettings((settings) => !!settings?.homework?.botId?.trim())
  const failed = items.filter((item) => !item.ok)
  // The length is asked for because every() is true of an empty list; without it a full pass with
  // no voice key would show the note as well.
  const onlyVoiceMissing =
    withoutVoice && failed.length > 0 && failed.every(({ name }) => name.startsWith('语音'))
  // The name says which key was tried. What a failure's closing words guess at is no cause.
  const advice = failed.map(({ name, message }) =>
    adviceFor(`${name}：${message.replace(/（[^）]*）$/, '')}`),
  )
  // Several failures may lead to the same advice, so the Set shows each text once, and filter
  // drops failures that have none.
  return (
    <Panel tone={ok ? 'right' : 'wrong'} data-act="set-test-result" role="status" className={styles.result}>
      <strong>{ok ? '全部通过 ✓' : '存在问题 ✕'}</strong>
      {ok && <p>对话、识图和语音都能用了，可以关掉设置，开始做作业。</p>}
      {ok && withMarking && (
        <p>{`卷面批改的 Key 没有测：第一次用「${BUTTONS.quickMark}」时，就知道它能不能用。`}</p>
      )}
      {onlyVoiceMissing && (
        <Note tone="right">
          {`对话和识图已经能用了。只有语音还缺一把「${SETTING.speechKey}」的 Key，可以现在填，也可以以后再填。`}
        </Note>
      )}
      {[...new Set(advice)].filter(Boolean).map((text) => (
        <Note key={text} tone="wrong">
          {text}
        </Note>
      ))}
      <ul>
        {items.map((item) => (
          <li key={item.name}>
            <span data-ok={item.ok}>
              {item.ok ? '✓' : '✕'} {item.name}
            </span>
            <small>{item.message}</small>
          </li>
        ))}
      </ul>
    </Panel>
  )
}
