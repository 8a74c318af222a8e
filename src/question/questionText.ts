/** Tools outside of this project measure by this name what `question.ts` shows; nothing in it does. */
export { wholeQuestion, wrongItemStem } from './question'
