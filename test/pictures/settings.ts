/*
 * Opens each category of the settings once and adds a few pictures with something pressed, typed
 * or scrolled inside one. The list of categories serves both as picture names and as the endings
 * of the navigation buttons, so a new entry needs a matching nav-set button.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'

const CATEGORIES = [
  'users',
  'dict',
  'camera',
  'autoexec',
  'model',
  'prompt',
  'keys',
  'parent',
  'autostart',
  'data',
  'usage',
  'update',
  'reward',
]

/**
 * No first match is picked here, so a name that occurs twice makes a press fail instead of hitting
 * the wrong element.
 */
const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`)

async function openCategory(page: Page, key: string) {
  await act(page, 'open-settings').click()
  await act(page, `nav-set-${key}`).click()
  // Most of them read something first.
  await page.waitForTimeout(500)
}

export default [
  ...CATEGORIES.map((key) => ({ name: key, open: (page: Page) => openCategory(page, key) })),
  {
    name: 'switch',
    open: async (page) => {
      await openCategory(page, 'users')
      await act(page, 'set-user-create').click()
      // The new user is offered for switching after the press on create, and the click waits for
      // that offer.
      await page.getByText('切换到这个用户').click()
    },
  },
  {
    name: 'types',
    open: async (page) => {
      await openCategory(page, 'dict')
      await act(page, 'set-dict-type-new').fill('听写')
      await act(page, 'set-dict-type-new').scrollIntoViewIfNeeded()
    },
  },
  {
    name: 'prompt-open',
    open: async (page) => {
      await openCategory(page, 'prompt')
      // The sign narrows the summaries to the prompts that carry a warning, and the first of them
      // is unfolded.
      await page.locator('[data-prompt] > summary').filter({ hasText: '⚠' }).first().click()
      // The character is typed by key events into the text as it stands, where fill would replace
      // all of it.
      await page.locator('[data-prompt] textarea').pressSequentially('请')
    },
  },
  {
    name: 'usage-lines',
    open: async (page) => {
      await openCategory(page, 'usage')
      // The lines come in after the category opens, and scrolling to the last one shows the end of
      // the list.
      await page.locator('[data-act="usage-list"] tr').last().scrollIntoViewIfNeeded()
    },
  },
] satisfies Picture[]
