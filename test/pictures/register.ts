import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

export default [
  {
    name: 'start',
    open: async (page) => {
      await act(page, 'home-add').click()
      await act(page, 'voice-dialog').getByText('取消').click()
    },
  },
  { name: 'ways', open: (page) => act(page, 'home-add').click() },
  {
    name: 'voice',
    open: async (page) => {
      await act(page, 'home-add').click()
      await act(page, 'rv-tab-ai').click()
    },
  },
  { name: 'edit', open: (page) => act(page, 'assign-subject').click() },
] satisfies Picture[]
