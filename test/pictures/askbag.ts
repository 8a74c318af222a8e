/*
 * Brings up the screens of the question bag: the bag itself, a pressed bubble, the dock, the list
 * and its dialogs, and then a full and an empty bag. The pictures share one application and a
 * reload doesn't undo what is stored, so their order matters: the early ones show the sample week,
 * `full` adds 90 questions, `fullList` shows them in the list, and `empty` removes everything at
 * the end.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { AskBagItem } from '../../common/records/study'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function enter(page: Page, subject = ''): Promise<void> {
  await act(page, 'nav-askbag').click()
  await page.locator(`[data-act="agb-subject-tab"][data-subject="${subject}"]`).click()
}

const STEMS = [
  '为什么要先移项？',
  '「的地得」怎么分？',
  '浮力和体积有关吗？',
  'since 和 for 怎么选？',
  '氧化物是什么',
]
const SUBJECTS = ['数学', '语文', '物理', '英语', '化学']

/** A bag after a lazy month. */
async function fill(page: Page, count: number): Promise<void> {
  // Stems and subjects are parallel lists of 5. Index 7 takes entry 2 of both, the question on
  // buoyancy under physics, is worded as the 8th time, and is dated 7 hours back.
  const items = Array.from({ length: count }, (_, at): AskBagItem => ({
    id: `many${at}`,
    text: `${STEMS[at % 5]}（第 ${at + 1} 次遇到）`,
    subject: SUBJECTS[at % 5]!,
    source: '手动登记',
    state: 'open',
    createdAt: Date.now() - at * 3600_000,
  }))
  // Added one after another, so that the writes keep the order of the list.
  await page.evaluate(async (all) => {
    for (const item of all) await window.veskoAPI!.addAskBagItem!(item)
    // A quarter of 90 is 22.5, which `slice` cuts to 22: the 22 newest questions become mastered,
    // 68 stay open.
    for (const item of all.slice(0, all.length / 4))
      await window.veskoAPI!.setAskBagItemState!(item.id, 'mastered')
  }, items)
}

const empty = (page: Page) =>
  page.evaluate(async () => {
    // The ids are read from the store, so the sample's own questions go as well as the added ones.
    const items = await window.veskoAPI!.listAskBagItems!()
    await window.veskoAPI!.removeAskBagItems!(items.map(({ id }) => id))
  })

export default [
  { name: 'bag', open: (page) => enter(page) },
  {
    name: 'pressed',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-bubble').click()
      await act(page, 'sel-bar').waitFor()
    },
  },
  {
    name: 'dock',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-ask-open').click()
    },
  },
  {
    name: 'asked',
    // The prepared answer hangs on words in the question, and the question comes from the first
    // bubble. The maths tab is chosen so that a maths question is that bubble.
    open: async (page, { chat }) => {
      chat.when(
        '带根号的数',
        '好问题。先看 $\\sqrt{4}$，它等于几？\n\n再看 $\\sqrt{2}$，你能写完它的小数吗？',
      )
      await enter(page, '数学')
      await act(page, 'agb-bubble').click()
      await act(page, 'sel-ask').click()
      await act(page, 'kb-send').click()
      // The button for reading aloud belongs to an answer, so it serves as the sign that one is
      // there.
      await act(page, 'kb-speak').waitFor()
    },
  },
  {
    name: 'list',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-ledger-open').click()
    },
  },
  {
    name: 'edit',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-ledger-open').click()
      await act(page, 'agbl-edit').click()
    },
  },
  {
    name: 'add',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-add').click()
    },
  },
  {
    name: 'spoken',
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-add').click()
      await act(page, 'agbd-voice').click()
      // Without this the picture could be taken before the microphone has opened.
      await page.getByText('录音中').waitFor()
    },
  },
  {
    name: 'full',
    open: async (page) => {
      await fill(page, 90)
      await enter(page)
      await act(page, 'agb-hidden').waitFor()
    },
  },
  {
    name: 'fullList',
    // Adds nothing itself: the 90 questions are those of the picture before.
    open: async (page) => {
      await enter(page)
      await act(page, 'agb-ledger-open').click()
    },
  },
  {
    name: 'empty',
    open: async (page) => {
      // Emptied before the bag is entered, so the screen is opened with nothing in it.
      await empty(page)
      await enter(page)
      await act(page, 'agb-empty').waitFor()
    },
  },
] satisfies Picture[]
