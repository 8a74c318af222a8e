/*
 * Offers actions on a piece of selected text in a toolbar placed by that text's coordinates. The
 * outer component owns what must outlast a change of text, namely the speaker, and the inner one
 * holds what belongs to a single text: the outcome of copying, the outcome of bagging and a
 * pending question about the voice. The bar does not hide itself: every way of closing calls
 * onClose, and the owner then has to pass a null target. Reading aloud first asks for the voice,
 * and that request may put a question to the user inside the bar.
 */
import { moduleName } from '../window/navigation'
import { BUTTONS } from '../../common/names'
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { canUse } from '../bridge'
import { Button } from '../ui/controls/Button'
import { ConfirmButton } from '../ui/controls/ConfirmButton'
import { Problem } from '../ui/controls/Note'
import { ownPresses } from '../ui/chrome/presses'
import { useHere, useOnLeaving } from '../ui/layers/here'
import { useEscape } from '../ui/layers/useEscape'
import { requestVoice, type Ask } from '../voice/hold'
import { useSpeaker } from '../voice/hooks'
import { stopAllSpeakers } from '../voice/speaking'
import { INTO_BAG, putIntoAskBag, type AskBagPlace } from './askBag'
import { copyText } from './copyText'
import { onBar, type SelectionTarget } from './useTextSelection'
import styles from './SelectionBar.module.css'

export { useTextSelection, type SelectionTarget } from './useTextSelection'

type SelectionBarProps = {
  target: SelectionTarget | null
  /** Takes the text into the page's question drawer. */
  onAsk?: (text: string) => void
  /**
   * Where the text is filed in the ask bag; without it the button is absent, as with master and
   * remove.
   */
  bag?: AskBagPlace
  master?: { label: string; title: string; onClick: () => void }
  remove?: { title: string; onClick: () => void }
  /**
   * Has to lead to a null target, or the bar stays.
   */
  onClose: () => void
}

/**
 * The speaker and the voice request share this key, so the voice is asked for under the name the
 * speaker uses.
 */
const VOICE_KEY = 'sel'
const SPEECH_CAP = 1500

/** As much of a text as is read aloud, up to the end of a sentence when that costs little. */
export function capSelectionText(text: string): string {
  const trimmed = text.trim()
  if (trimmed.length <= SPEECH_CAP) return trimmed
  const head = trimmed.slice(0, SPEECH_CAP)
  // A mark that does not occur gives -1, so a text without any fails the test below and is cut at
  // the cap. The end of a sentence is used when it lies past index 750, so that at least half of
  // what may be read is kept.
  const end = Math.max(...['。', '！', '？', '\n'].map((mark) => head.lastIndexOf(mark)))
  return end > SPEECH_CAP / 2 ? head.slice(0, end + 1) : `${head}。`
}

/** What can be done with selected text, right above it. */
export function SelectionBar({ target, ...rest }: SelectionBarProps) {
  const { speaker, speakingId } = useSpeaker(VOICE_KEY)
  const here = useHere()
  useOnLeaving(rest.onClose)
  const read = async (text: string, ask: Ask) => {
    // The order matters: a refusal returns before anything is silenced, and the other speakers
    // stop before this one starts.
    if (!(await requestVoice(VOICE_KEY, 'speak', ask))) return
    stopAllSpeakers()
    speaker.speak(capSelectionText(text), `sel-${Date.now()}`)
  }
  // Stands after the hooks, which have to run on every render. The speaker therefore lives on
  // while the bar is hidden or mounted anew for another text.
  if (!target || !here) return null
  return createPortal(
    <Bar
      // Another text begins anew: nothing copied, nothing about to be deleted.
      key={`${target.x} ${target.y} ${target.text}`}
      {...rest}
      target={target}
      speaking={speakingId !== null}
      onRead={read}
      onSilence={() => speaker.stop()}
    />,
    document.body,
  )
}

type BarProps = Omit<SelectionBarProps, 'target'> & {
  target: SelectionTarget
  speaking: boolean
  onRead: (text: string, ask: Ask) => Promise<void>
  onSilence: () => void
}

/**
 * What came of putting the text into the bag; a duplicate is told apart from a failure because the
 * text is there either way.
 */
type BagState = 'ok' | 'dup' | 'fail'
const BAG_WORDS: Record<BagState | 'idle', { label: string; title: string }> = {
  idle: { label: INTO_BAG, title: `放进「${moduleName('askbag')}」，攒着回头一起问` },
  ok: { label: '已放进', title: `放进「${moduleName('askbag')}」，攒着回头一起问` },
  dup: { label: '已在袋里', title: '袋里已经有这一句了' },
  fail: { label: '没放成', title: '没放成，稍后再试' },
}

function Bar({ target, onAsk, bag, master, remove, onClose, speaking, onRead, onSilence }: BarProps) {
  const { text } = target
  const box = useRef<HTMLDivElement>(null)
  // Undefined until copying is tried; false, and not merely unset, is what brings up the advice to
  // copy by hand.
  const [copied, setCopied] = useState<boolean>()
  const [bagged, setBagged] = useState<BagState | 'idle'>('idle')
  const [takeover, setTakeover] = useState<{ question: string; answer: (yes: boolean) => void }>()
  const closeIn = useClosing(onClose)
  useEscape(onClose, 'popup')
  // Lets the listeners below be attached once and still call the onClose of the latest render.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    // A finger that goes down may only want to scroll, the right button copies what is selected, and Shift extends it.
    const away = (event: PointerEvent) => {
      // Both events are heard, but each press acts on one of them: a touch on its click, which a
      // scroll does not produce, and a mouse or pen on going down.
      const pressed = event.pointerType === 'touch' ? 'click' : 'pointerdown'
      if (event.type === pressed && !event.button && !event.shiftKey && !onBar(event)) close()
    }
    const types = ['pointerdown', 'click'] as const
    // Capturing at the document hears a press even if an element further down stops it. Removal
    // has to pass the same flag.
    for (const type of types) document.addEventListener(type, away, true)
    return () => types.forEach((type) => document.removeEventListener(type, away, true))
  }, [])
  // Closing the bar is no answer to interrupt another conversation by.
  useEffect(() => () => takeover?.answer(false), [takeover])

  // Its width changes with what it says.
  useLayoutEffect(() => {
    // Runs after every render and before painting, so a changed label does not leave the bar in
    // its old place for a frame. The check for an open popover keeps it from being shown again
    // each time.
    const bar = box.current!
    if ('showPopover' in bar && !bar.matches(':popover-open')) bar.showPopover({ source: target.source })
    // Half the width plus a margin of 8 is the least distance from either side. For a bar 300 wide
    // in a window of 1000, half is 158, so an x of 50 becomes 158 and one of 990 becomes 842. If
    // the window is too narrow for both, the left limit wins.
    const half = bar.offsetWidth / 2 + 8
    bar.style.left = `${Math.max(half, Math.min(target.x, window.innerWidth - half))}px`
    // Keeps a target near the top edge from pushing the bar out of sight: a bar 40 high gets a top
    // of at least 54.
    bar.style.top = `${Math.max(bar.offsetHeight + 14, target.y)}px`
  })

  const copy = async () => {
    const done = await copyText(text)
    setCopied(done)
    // After a failure the bar stays open, since the user still has to read the advice.
    if (done) closeIn(900)
  }
  const putIntoBag = async () => {
    // Once there is an outcome, further presses do nothing; a new attempt takes a newly mounted
    // bar.
    if (!bag || bagged !== 'idle') return
    try {
      const { dup } = await putIntoAskBag(text, bag)
      setBagged(dup ? 'dup' : 'ok')
    } catch {
      setBagged('fail')
    }
    // Unlike copying, a failure closes the bar too, after its words have been up for a moment.
    closeIn(1100)
  }
  // Turns the question into a promise that the two buttons settle, so the voice request waits for
  // the user.
  const ask: Ask = (question) =>
    new Promise((resolve) => {
      // May run twice for one question: clearing the state triggers the effect's cleanup, which
      // answers no. After a yes that second answer has no effect, because a promise keeps its
      // first result.
      const answer = (yes: boolean) => {
        resolve(yes)
        setTakeover(undefined)
      }
      setTakeover({ question, answer })
    })

  return (
    <div
      ref={box}
      popover="manual"
      role="toolbar"
      aria-label="选中的文字"
      data-act="sel-bar"
      data-len={text.length}
      className={styles.bar}
      {...ownPresses}
      // The selection would go with the press.
      onMouseDown={(event) => {
        event.preventDefault()
        event.stopPropagation()
      }}
    >
      <p className={styles.tip}>{target.source?.title}</p>
      <div className={styles.actions}>
        {onAsk && (
          <Button
            look="main"
            size="s"
            data-act="sel-ask"
            title="把这段内容放进提问框，改一改再发送"
            onClick={() => {
              onAsk(text)
              onClose()
            }}
          >
            💬 {BUTTONS.ask}
          </Button>
        )}
        <Button look="plain" size="s" data-act="sel-copy" title="复制到剪贴板" onClick={() => void copy()}>
          {copied ? '✓ 已复制' : '📋 复制'}
        </Button>
        {canUse('synthesizeSpeech') && (
          <Button
            look="plain"
            size="s"
            data-act="sel-speak"
            title={speaking ? '停止朗读' : '把这段内容念出来'}
            onClick={() => (speaking ? onSilence() : void onRead(text, ask))}
          >
            {speaking ? '⏹ 停止' : '🔊 朗读'}
          </Button>
        )}
        {bag && (
          <Button
            look="plain"
            size="s"
            data-act="sel-bag"
            data-state={bagged}
            title={BAG_WORDS[bagged].title}
            onClick={() => void putIntoBag()}
          >
            {BAG_WORDS[bagged].label}
          </Button>
        )}
        {master && (
          <Button
            look="plain"
            size="s"
            data-act="sel-master"
            title={master.title}
            onClick={() => {
              // The action comes first, then the bar closes; asking and deleting follow the same
              // order.
              master.onClick()
              onClose()
            }}
          >
            {master.label}
          </Button>
        )}
        {remove && (
          <ConfirmButton
            look="plain"
            size="s"
            data-act="sel-del"
            title={remove.title}
            ask="确认删除？"
            askTitle="再点一次就真删掉了（删了找不回来）"
            onConfirm={() => {
              remove.onClick()
              onClose()
            }}
          >
            🗑 删除
          </ConfirmButton>
        )}
      </div>
      {copied === false && <Problem>复制失败，请手动选中后按 Ctrl+C</Problem>}
      {takeover && (
        <div role="alert" data-act="sel-takeover" className={styles.takeover}>
          <p>{takeover.question}</p>
          <Button look="main" size="s" data-act="sel-take-yes" onClick={() => takeover.answer(true)}>
            中断那边
          </Button>
          <Button size="s" data-act="sel-take-no" onClick={() => takeover.answer(false)}>
            取消
          </Button>
        </div>
      )}
    </div>
  )
}

/** Closes after the pupil has read what happened, unless the bar is gone by then. */
function useClosing(onClose: () => void): (ms: number) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const close = useRef(onClose)
  useEffect(() => {
    // Refreshed after each render, so a timer that is already running calls the current onClose
    // and not the one it was started with.
    close.current = onClose
  })
  // Without this, a timer left from a bar that is gone could close the bar of the next text.
  useEffect(() => () => clearTimeout(timer.current), [])
  return useCallback((ms) => {
    // A later outcome restarts the wait: copying and then bagging 500 ms later closes the bar 1100
    // ms after the bagging, not 900 ms after the copy.
    clearTimeout(timer.current)
    timer.current = setTimeout(() => close.current(), ms)
  }, [])
}
