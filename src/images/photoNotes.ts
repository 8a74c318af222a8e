/** Earlier turns travel as text alone, so their photos would be gone without a word. */
import { dayStr } from '../../common/time/days'
import { messageImages } from './references'
import type { ChatMessage } from '../conversation/messages'

/** Says at each turn that had photos which of them are among those `sent` with the new question. */
export const tellPhotos = (messages: readonly ChatMessage[], sent: readonly string[]): ChatMessage[] =>
  messages.map((message) => {
    const photos = messageImages(message)
    if (message.role !== 'user' || !photos.length) return message
    const places = photos.flatMap((photo, at) => (sent.includes(photo) ? [at + 1] : []))
    const told =
      places.length === photos.length
        ? '就是这一轮又附上的'
        : places.length
          ? `这一轮只附上其中的第 ${places.join('、')} 张，别的你现在看不到`
          : '这一轮没有附上，你现在看不到'
    const note = `（学生这时发了 ${photos.length} 张照片，${told}）`
    return { ...message, text: message.text.trim() ? `${message.text}\n${note}` : note }
  })

/**
 * The same for talks whose request says itself what the photos that go along are, and counts them. Where these were sent
 * one after another, each message says which ones it brought.
 */
export const tellGonePhotos = (messages: readonly ChatMessage[], sent: readonly string[]): ChatMessage[] => {
  const told = tellPhotos(messages, sent)
  return messages.map((message, at) => {
    const photos = messageImages(message)
    if (!photos.every((photo) => sent.includes(photo))) return told[at]!
    if (!photos.length || photos.length === sent.length) return message
    const [first, last] = [sent.indexOf(photos[0]!) + 1, sent.indexOf(photos.at(-1)!) + 1]
    const which = first === last ? `第 ${first} 张` : `第 ${first}～${last} 张`
    return {
      ...message,
      text: `${message.text}\n（学生这时发了 ${photos.length} 张照片，就是这一轮附上的${which}）`.trim(),
    }
  })
}

const OLD =
  '（附上的照片是学生这时发的，那是今天以前的事：他现在问的题可能不在上面，没说清楚就先问他是哪一份）'

/** Says which of the photos `sent` with a question were shown on an earlier day than it: he may mean another page by now. */
export const tellOldPhotos = (
  messages: readonly ChatMessage[],
  sent: readonly string[],
  asked = Date.now(),
): ChatMessage[] =>
  messages.map((message) =>
    messageImages(message).some((photo) => sent.includes(photo)) && dayStr(message.at) < dayStr(asked)
      ? { ...message, text: `${message.text}\n${OLD}`.trim() }
      : message,
  )
