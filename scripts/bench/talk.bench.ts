// What a pupil waits for in a conversation, with services that answer at once.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { startPupil } from '../../test/app/pupil'
import { speak } from '../../test/services/speechSamples'
import { inTime, type Measurement, type Row } from './frame'

const RUNS = 7
const TURNS = 5
const MESSAGES = 1000
/** How long the pupil has to be quiet before his turn counts as said. */
const PAUSE_MS = 2500

interface Ears {
  lastLoud: number
  /** From the last loud sound to the first sound of the reply, for each turn. */
  waits: number[]
}
declare global {
  interface Window {
    ears: Ears
  }
}

/** Listens to the microphone beside the application, and notes when a reply begins to sound. */
const growEars = (page: Page) =>
  page.evaluate(() => {
    const ears: Ears = (window.ears = { lastLoud: 0, waits: [] })
    const devices = navigator.mediaDevices
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      const context = new AudioContext({ sampleRate: 16_000 })
      const listener = context.createScriptProcessor(256, 1, 1)
      listener.onaudioprocess = ({ inputBuffer }) => {
        const samples = inputBuffer.getChannelData(0)
        const power = samples.reduce((sum, value) => sum + value * value, 0) / samples.length
        if (Math.sqrt(power) >= 0.012) ears.lastLoud = performance.now()
      }
      context.createMediaStreamSource(stream).connect(listener).connect(context.destination)
      return stream
    }
    let answered = 0
    // Media events don't bubble, and the application's players stand in no document.
    const play = HTMLMediaElement.prototype.play
    HTMLMediaElement.prototype.play = function () {
      this.addEventListener('playing', () => {
        if (ears.lastLoud === answered) return
        answered = ears.lastLoud
        ears.waits.push(performance.now() - ears.lastLoud)
      })
      return play.call(this)
    }
  })

/** From a press until a reply with this text is painted. */
const untilShown = (page: Page, press: string, key: string, text: string) =>
  inTime(
    `回答里的「${text}」`,
    page.evaluate(
      ([press, key, text]) =>
        new Promise<number>((resolve) => {
          const start = performance.now()
          const target = document.querySelector<HTMLElement>(press!)!
          if (key)
            target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
          else target.click()
          const look = () => {
            const replies = [...document.querySelectorAll('[data-role="ai"]')]
            if (replies.some(({ textContent }) => textContent.includes(text!)))
              requestAnimationFrame(() => resolve(performance.now() - start))
            else requestAnimationFrame(look)
          }
          look()
        }),
      [press, key, text],
    ),
  )

const typeLetter = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const start = performance.now()
        document.querySelector<HTMLElement>('[data-act="chat-input"]')!.focus()
        document.execCommand('insertText', false, '字')
        requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
      }),
  )

/** The window saves its own conversation over one that is written while it is open. */
function writeLongTalk(dataDir: string): void {
  const at = Date.now()
  const messages = Array.from({ length: MESSAGES }, (_, i) => ({
    id: `m${i}`,
    role: i % 2 ? 'ai' : 'user',
    text: i % 2 ? `第 ${i} 条：先移项，得到 $x^2+6x=7$，再**配方**。` : `第 ${i} 个问题怎么做？`,
    at,
  }))
  const talk = { id: 'c', date: '', title: '', createdAt: at, updatedAt: at, messages }
  mkdirSync(join(dataDir, 'chat'))
  writeFileSync(join(dataDir, 'chat/session.json'), JSON.stringify(talk))
}

async function measure(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-talk-'))
  try {
    const microphone = join(folder, 'microphone.wav')
    writeFileSync(microphone, speak('这道题我不太会能给我一点提示吗', 5))
    const { page, chat } = await startPupil({
      week: false,
      args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
      prepare: writeLongTalk,
    })
    const [opened, letters, answers]: number[][] = [[], [], []]
    for (let run = 0; run < RUNS; run++) {
      await page.reload()
      await page.locator('[data-act="nav-chat"]').waitFor()
      // The window has long been open when the pupil comes to talk.
      await page.waitForTimeout(1000)
      opened!.push(await untilShown(page, '[data-act="nav-chat"]', '', `第 ${MESSAGES - 1} 条`))
      for (let i = 0; i < 5; i++) letters!.push(await typeLetter(page))
      chat.when('现在请回答', `${run}号答案`)
      await page.locator('[data-act="chat-input"]').fill('现在请回答')
      answers!.push(await untilShown(page, '[data-act="chat-input"]', 'Enter', `${run}号`))
      await page.locator('[data-act="chat-send"]').waitFor()
    }
    chat.when(() => true, '先看题目给了什么条件。')
    await growEars(page)
    await page.locator('[data-act="chat-call"]').click()
    await page.waitForFunction((turns) => window.ears.waits.length >= turns, TURNS, { timeout: 120_000 })
    const waits = await page.evaluate(() => window.ears.waits)
    return [
      { what: `打开 ${MESSAGES} 条消息的对话`, ms: opened! },
      { what: '在其中输入一个字', ms: letters! },
      { what: '从按下回车到看见回答的第一个字', ms: answers! },
      { what: `从说完到听见回答（已减去 ${PAUSE_MS / 1000} 秒停顿）`, ms: waits.map((ms) => ms - PAUSE_MS) },
    ]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

export default { title: '聊天与通话（服务立即回答）', measure } satisfies Measurement
