import type { Page } from 'playwright-core'
import type { Picture } from '.'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import boards from './board'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()
/**
 * Maps, frames and formulas go on drawing after their elements exist, and there is no single sign
 * for all of them, so a fixed time is used.
 */
const settled = (page: Page) => page.waitForTimeout(1500)

/** A pane of the board, looked at in large. */
const large = (pane: string, button: string, then?: (page: Page) => Promise<unknown>): Picture => ({
  name: `large-${pane}${then ? '-pressed' : ''}`,
  open: async (page, pupil) => {
    // The pane must be the name of a picture in board, since find gives undefined for any other
    // and the call would throw.
    await boards.find(({ name }) => name === pane)!.open(page, pupil)
    await act(page, button).click()
    await settled(page)
    await then?.(page)
  },
})

const reply = (name: string, text: string, then?: (page: Page) => Promise<unknown>): Picture => ({
  name,
  open: async (page: Page, { chat }: Pupil) => {
    // The name makes each question its own, such as 请帮我整理一下（reply-map）, so replies taught earlier
    // in the same chat are not mixed up.
    const question = `请帮我整理一下（${name}）`
    chat.when(question, text)
    await act(page, 'nav-chat').click()
    await act(page, 'chat-input').fill(question)
    await page.getByTitle('发送', { exact: true }).click()
    // Every text given to reply must end with these words, because they show that the answer has
    // come to its end. The last match is the newest answer.
    await page.getByText('整理好了').last().waitFor()
    await settled(page)
    await then?.(page)
  },
})

/** Signs of exercises that Markdown and TeX use for themselves. */
const HOMEWORK = String.raw`这几道题要订正：

3. 长*宽*高=体积，2*3*4=24
5. 1米____9分米，每天背2~3首
12. >5的数有：6、7、8

床前明月光，______。举头望明月，______。

  36
+ 47
----
  83

比大小：$\frac{1}{2}=\frac{____}{6}$，$25%+30%=55%$，$ x^2 $ 取 $3~5$；a<b，x**2+y**2。

[提示]: 先移项，再合并（    ）

| 式子 | 结果 |
|---|---|
| |x|=3 | x=3<br>或 x=-3 |

__重点__：**“单位”**别忘了写，~~错字~~已改。~~明天见~~

1) 先读题
3) 再动笔

${'```'}markmap
- 作业里的符号
  - 乘法
    - 2*3*4，长*宽*高
    - 每天背2~3首
    - 填空：____×____=24
  - 化学
    - $\ce{CaCO3 + 2HCl = CaCl2 + H2O + CO2 ^}$，$\ce{2KMnO4 ->[\Delta] K2MnO4 + MnO2 + O2 ^}$
    - x**2+y**2
${'```'}

整理好了`

export default [
  large('map-math', 'mindmap-fullscreen'),
  large('map-math', 'mindmap-fullscreen', async (page) => {
    // The same map stands on the board behind, so the topic is looked up inside the window. Topics
    // count from zero, which makes this the fourth.
    await page.locator('[data-act="cf-window"] me-tpc').nth(3).click()
    await page.waitForTimeout(300)
  }),
  large('map-math-kb-tab-preview', 'html-fullscreen'),
  large('map-math-kb-tab-practice', 'html-fullscreen'),
  large('lesson-math', 'html-fullscreen'),
  reply('reply-map', `先看整体：\n\n${SAMPLE_REPLIES['assignment.map']}\n\n整理好了`),
  reply('reply-homework', HOMEWORK),
  {
    name: 'reply-homework-above',
    open: async (page, pupil) => {
      // Only the open of this picture is used, so above appears in the question but is not the
      // name of a picture. The scroll then shows the upper part of the long answer.
      await reply('above', HOMEWORK).open(page, pupil)
      await page.getByText('比大小').last().scrollIntoViewIfNeeded()
    },
  },
  reply(
    'reply-page',
    '做了一个小网页：\n\n```html\n<h1>单摆的周期</h1><p>$T=2\\pi\\sqrt{\\frac{l}{g}}$，摆长越长，摆得越慢。</p><button>换一个摆长</button>\n```\n\n整理好了',
  ),
  reply(
    'reply-drawing',
    '画出来看：\n\n```geogebra\nA=(0,0)\nB=(4,0)\nC=(0,3)\nPolygon(A,B,C)\n```\n\n整理好了',
  ),
] satisfies Picture[]
