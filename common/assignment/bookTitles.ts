/** Titles in a text about homework. */
import { replaceClosed } from '../text/markup'
import { subjectCalled } from './subjects'

/** These are named by their subject and by what is done in them, as 《英语练习册》 is. */
const BOOK_OF_TASKS = /作业|练习|手册|同步|测试|试卷|周报|课本|字帖/

/** The text without titles such as 《背影》 or “我爱读书”, whose words tell neither subject nor type. */
export const withoutTitles = (text: string): string =>
  replaceClosed(text, '》', /《([^》]*)》/g, (_, name = '') =>
    subjectCalled(name) || BOOK_OF_TASKS.test(name) ? name : '《》',
  ).replace(/“[^“”]{1,30}”/g, '“”')
