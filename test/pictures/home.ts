/*
 * Brings up the home screen and what opens from it with a press or two. The first picture does
 * nothing, because the freshly loaded page is already the one wanted.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

export default [
  { name: 'today', open: async () => {} },
  { name: 'register', open: (page) => act(page, 'home-add').click() },
  { name: 'folded', open: (page) => act(page, 'home-collapse-subj').click() },
  { name: 'reward', open: (page) => act(page, 'open-reward').click() },
  {
    name: 'reward-rules',
    open: async (page) => {
      await act(page, 'open-reward').click()
      await act(page, 'reward-tab-rules').click()
    },
  },
] satisfies Picture[]
