/*
 * Photographs handing in a homework: the empty page, the finished one, the teacher's questions by
 * voice or typing, the summary and the recorder. submit opens the page of one homework and runs
 * its steps in the order given, so a picture reads as a list of presses and waits. Devices are
 * replaced inside the page once it is open and before the step that asks for them. Two pictures
 * change a key of the pupil's services for a while and set it back.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { HomeworkKey } from '../week'
import { openTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/**
 * A string is the name of a button to press; a function gets the page and does anything else, such
 * as waiting or typing.
 */
type Step = string | ((page: Page) => Promise<unknown>)

/** The submit page of a homework, after some presses and other steps. */
const submit = (name: string, key: HomeworkKey, ...steps: Step[]): Picture => ({
  name,
  open: async (page, pupil) => {
    await openTab(page, pupil, key, 'submit')
    // Each step is awaited before the next, since many buttons exist only after the step before.
    for (const step of steps) await (typeof step === 'string' ? act(page, step).click() : step(page))
    await page.waitForTimeout(800)
  },
})

const noDevices = (page: Page) =>
  page.evaluate(() => {
    // NotFoundError is what a browser reports when there is no such device, so the page takes its
    // way without a microphone. The replacement lasts until the page is loaded again.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotFoundError'))
  })

/** A microphone and a camera that deliver a moving tone and picture. */
const devices = (page: Page) =>
  page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = (wanted) => {
      const sound = new AudioContext().createMediaStreamDestination().stream.getTracks()
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
      const ink = canvas.getContext('2d')!
      setInterval(() => {
        // The hue moves by 2 degrees every 100 ms and comes round after 18 seconds. A canvas
        // stream gives new frames only when something is painted, so this keeps the picture alive.
        ink.fillStyle = `hsl(${(Date.now() / 50) % 360} 30% 70%)`
        ink.fillRect(0, 0, 640, 480)
      }, 100)
      // A call that asks for sound alone gets no picture track, as with a real device.
      const picture = wanted?.video ? canvas.captureStream(10).getTracks() : []
      return Promise.resolve(new MediaStream([...sound, ...picture]))
    }
  })

const answer = (text: string) => async (page: Page) => {
  // The field has a different prefix in the quiz and in the summary, so it is found by its ending.
  const field = page.locator('[data-act$="-type"]')
  // The teacher speaks first, and the field may take a while to open, hence the long wait.
  await field.fill(text, { timeout: 60_000 })
  await field.press('Enter')
}
const seen = (selector: string) => (page: Page) => page.locator(selector).first().waitFor({ timeout: 60_000 })

/** The teacher asks about the text, which this homework was registered without. */
const writeWords = async (page: Page) => {
  await act(page, 'board-tab-content').click()
  await act(page, 'content-edit').click()
  await act(page, 'content-edit-area').fill('journey 旅行\nabroad 到国外\nexcellent 优秀的\nborrow 借入')
  await act(page, 'content-edit-save').click()
  // The edit button is back once the text is saved; changing the tab earlier could leave the quiz
  // without the words. The last press returns to the page where the following steps continue.
  await act(page, 'content-edit').waitFor()
  await act(page, 'board-tab-submit').click()
}

export default [
  submit('empty-paper', 'physics'),
  submit('empty-words', 'words'),
  submit('photos', 'math'),
  submit('done-paper', 'english'),
  submit('done-recited', 'recited'),
  submit('quiz-textless', 'words', 'submit-done'),
  submit('quiz-start', 'words', writeWords, 'submit-done'),
  submit(
    'quiz-call',
    'words',
    writeWords,
    devices,
    'submit-done',
    'quiz-start',
    seen('[data-act="quiz-countdown"]'),
  ),
  {
    name: 'summary-deaf',
    open: async (page, pupil) => {
      // With another key the speech service turns the pupil away although the microphone works, so
      // the summary falls back to typing.
      pupil.speech.key = 'another'
      await openTab(page, pupil, 'math', 'submit')
      await devices(page)
      await act(page, 'submit-done').click()
      await act(page, 'sum-start').click()
      await act(page, 'sum-type').waitFor()
      // The pupil is shared with the pictures that follow, which need the speech service again.
      pupil.speech.key = undefined
    },
  },
  submit(
    'quiz-questions',
    'words',
    writeWords,
    noDevices,
    'submit-done',
    'quiz-start',
    answer('这份作业抄写的是英语单词，每个单词抄三遍，还要记住它们的意思和读音，最难记的是那些长的词。'),
    seen('[data-phase="wait"] [data-kind="me"] ~ [data-kind="ai"] ~ [data-kind="ai"]'),
  ),
  submit(
    'quiz-recited',
    'recite',
    noDevices,
    'submit-done',
    'quiz-start',
    answer('盼望着，盼望着，东风来了，春天的脚步近了。一切都像刚睡醒的样子，欣欣然张开了眼。'),
    seen('[data-act="quiz-result"]'),
  ),
  submit(
    'summary-done',
    'math',
    noDevices,
    'submit-done',
    'sum-start',
    answer('这次不太难，第 3 题的吸管最长那个我没把握，考的是勾股定理。'),
    seen('[data-act="sum-result"]'),
  ),
  {
    name: 'summary-refused',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'math', 'submit')
      await noDevices(page)
      await act(page, 'submit-done').click()
      await act(page, 'sum-start').click()
      await act(page, 'sum-type').waitFor({ timeout: 60_000 })
      // The key changes only after the field for typing is there, so the talk begins normally and
      // it is the answer that is refused.
      pupil.chat.key = 'another'
      await answer('这次不太难，考的是勾股定理。')(page)
      await act(page, 'sum-later').waitFor({ timeout: 60_000 })
      pupil.chat.key = undefined
    },
  },
  submit('record-sound', 'recite', devices, 'submit-up-audio', 'rec-start'),
  submit('record-failed', 'recite', noDevices, 'submit-up-video', seen('[data-act="rec-err"]')),
] satisfies Picture[]
