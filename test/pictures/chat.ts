/*
 * Brings up the chat screen with its sample talk, with a new answer that was cut short, and after
 * clearing. Clearing comes last, as the conversation is gone afterwards.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'

const enter = (page: Page) => page.locator('[data-act="nav-chat"]').click()

export default [
  {
    name: 'talk',
    open: async (page) => {
      await enter(page)
      await page.locator('[data-act="chat-title"]').waitFor()
      await page.waitForTimeout(700)
    },
  },
  {
    name: 'answer',
    // The finish `length` makes the answer count as unfinished, and the button to continue it is
    // what the picture waits for.
    open: async (page, { chat }) => {
      chat.when('配方', {
        text: '先别急着算，我们把题目拆开看：\n\n1. 把 $x^2+6x-7=0$ 的常数项移到右边；\n2. 两边同时加上 $\\left(\\frac{6}{2}\\right)^2=9$。\n\n你试试看，左边现在是哪个式子的平方？写到这里先停一下',
        finish: 'length',
      })
      await enter(page)
      await page.locator('[data-act="chat-input"]').fill('用配方法解方程，第二步为什么要加 9？')
      await page.getByTitle('发送', { exact: true }).click()
      await page.getByText('继续生成').last().waitFor()
    },
  },
  {
    name: 'cleared',
    open: async (page) => {
      await enter(page)
      await page.locator('[data-act="chat-clear"]').click()
      await page.getByText('确定清空？').click()
    },
  },
] satisfies Picture[]
