/*
 * Takes photos from the user's disk into the image store, and turns stored photos into text with a
 * vision model. When picking, files are judged one by one, so a bad one costs only its own place.
 * Reading goes through the photos in order inside a single analysis operation, whose signal
 * reaches down to the model call and whose time limit covers them together. Whole pages are
 * remembered until the last photo has got through, so a failed run can be taken up again.
 */
import { PAGE_CUT, photoBroken } from '../../common/assignment/pageNotes'
import { NOT_SHOWN, noPictureText } from '../../common/images/notices'
import type { AppSettings } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { askAgain } from '../analysis/askAgain'
import { MAX_IMAGES_PER_CALL } from '../analysis/batches'
import { whenFree } from '../base/busy'
import { keyOf, unsavedWork } from '../base/dataLife'
import { diskSentence, storedFileText } from '../base/diskError'
import { readBytes } from '../base/files'
import { askOpenPaths } from '../base/dialogs'
import { errorText, logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { saveImageFromFile } from '../images/images'
import { isPicture } from '../images/isPicture'
import { trimTailRepetition } from '../analysis/reply'
import { transcriptIn } from '../analysis/transcripts'
import { readPhotoForModel } from '../images/modelImage'
import { runAnalysisOp } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient, type ChatOptions, type SiliconFlowClient } from '../services/llmClient'
import { throughSleep } from '../services/retry'
import { transcribeModel, transcribeThinkingParam } from '../services/slots'

/** Lets the user choose photos and stores them; one that can't be used is left out, and the page learns why. */
export async function pickPhotos(from: Asker, title?: string): Promise<string[]> {
  const paths = await askOpenPaths(from, {
    title: title || '选择作业照片',
    properties: ['openFile', 'multiSelections'],
    filters: [{ name: '图片', extensions: ['jpg', 'jpeg', 'png', 'webp', 'bmp', 'gif'] }],
  })
  if (paths.length === 0) return []
  const names: string[] = []
  // Photos that fail for the same reason share one line in the message, in the order in which the
  // reasons first came up.
  const reasons = new Set<string>()
  for (const path of paths) {
    try {
      const bytes = await readBytes(path)
      if (!(await isPicture(bytes))) throw new Error(noPictureText(bytes, NOT_SHOWN))
      names.push(await whenFree(() => saveImageFromFile(path)))
    } catch (error) {
      logLine('store', `照片导入失败 ${path}：${errorText(error)}`)
      // Only an error that names the chosen path gets the disk sentence. A failure elsewhere, as
      // in the image store, bears another path or none and gets the stored-file wording.
      const isChosen = (error as NodeJS.ErrnoException).path === path
      reasons.add((isChosen && diskSentence(error)) || storedFileText(error))
    }
  }
  if (reasons.size > 0) from.send('img:left-out', paths.length - names.length, [...reasons].join('\n'))
  logLine('store', `导入照片 ${names.length}/${paths.length} 张`)
  return names
}

/** Photos that were read before another one failed, so that trying again reads only that one. */
const unsavedTexts = unsavedWork<string>()

/** The text on up to three photos; with `recite` only what is to be learnt by heart. */
export async function readPhotoText(images: unknown, recite: boolean): Promise<string> {
  const settings = requireChatKey()
  // Blanks and non-strings go before the cut to the limit, so they take no photo's place.
  const names = (Array.isArray(images) ? (images as unknown[]) : [])
    .filter((name): name is string => typeof name === 'string' && name.trim() !== '')
    .slice(0, MAX_IMAGES_PER_CALL)
  if (names.length === 0) return ''
  const client = createLLMClient(settings, '识别照片内容')
  const limit = { timeoutMs: 6 * 60_000, timeoutMsg: '识别照片内容超时，请重试' }
  // The general prompt also writes down notes and page numbers, which a pupil would then learn.
  const prompt = resolvePrompt(recite ? 'assignment.transcribeRecite' : 'assignment.transcribe')
  return runAnalysisOp(limit, async (signal) => {
    const texts: string[] = []
    const unsaved = unsavedTexts()
    const keys: string[] = []
    for (const [i, name] of names.entries()) {
      signal.throwIfAborted()
      const photo = await readPhotoForModel(name)
      if (!photo) throw new Error(photoBroken(i + 1))
      // The prompt is part of the key, so a text read for learning by heart doesn't stand in for a
      // general one.
      const key = keyOf(prompt, photo)
      keys.push(key)
      const known = unsaved.get(key)
      const { text, isCut } = known
        ? { text: known, isCut: false }
        : await readPage(client, settings, prompt, photo, signal)
      if (text) texts.push(isCut ? `${text}\n${PAGE_CUT}` : text)
      // A cut page isn't kept, so a later try asks for it afresh.
      if (text && !isCut) unsaved.set(key, text)
    }
    // Reached only when no photo has failed. If the third of three throws, the texts of the first
    // two stay and spare their requests next time.
    for (const key of keys) unsaved.delete(key)
    if (texts.length === 0) throw new Error('照片里的内容没能识别出来，请换一张清楚、端正的照片再试一次')
    return texts.join('\n\n')
  })
}

/** The text of one photo; what is missing or broke off is asked for once more, with more room. */
async function readPage(
  client: SiliconFlowClient,
  settings: AppSettings,
  prompt: string,
  photo: string,
  signal: AbortSignal,
): Promise<{ text: string; isCut: boolean }> {
  const read = async (maxTokens: number) => {
    let finish = ''
    const options: ChatOptions = {
      model: transcribeModel(settings),
      maxTokens,
      ...transcribeThinkingParam(settings),
      signal,
      onFinish: (reason) => (finish = reason),
    }
    const ask = () => client.chatWithImage(prompt, photo, options)
    const reply = await throughSleep(ask, { signal })
    // Where a repeated tail was dropped, the page counts as whole even if the reply ran out of
    // room.
    const { text, dropped } = trimTailRepetition(reply, finish)
    return { text: transcriptIn(text), isCut: isCutOff(finish) && dropped === 0 }
  }
  const first = await read(4000)
  if (first.text && !first.isCut) return first
  const again = await askAgain(() => read(8000), first.text !== '', signal)
  // The second text wins even if it broke off too, since it had twice the room; without one, the
  // first is returned with its cut mark.
  return again?.text ? again : first
}
