import fs from 'node:fs'
import { homeworkOf } from '../../common/assignment/homeworkOf'
import { reach } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { isMissing, readText } from '../base/files'
import { loadOpLog } from '../ledgers/opLog'
import { askBag, jobs, knowledge, wrongItems } from './tables'

/** Where the pupil's talk with the companion and his answers in a quiz are noted. */
const TALKS = ['companion', 'quiz']

/**
 * The ids under which anything is kept that belongs to homework, also to what was deleted or to what an older backup,
 * brought in since, doesn't know.
 */
export function namedHomework(): string[] {
  const entries = [...loadOpLog(), ...wrongItems.rows(), ...askBag.rows()]
  return [
    ...entries.flatMap(({ assignmentId }) => assignmentId || []),
    ...jobs.rows().map(({ targetId }) => targetId),
    ...knowledge.rows().flatMap(({ sourceIds }) => (Array.isArray(sourceIds) ? sourceIds : [])),
    ...dialogueNames().map((name) => homeworkOf(name.split('__')[0]!)),
    ...TALKS.flatMap((folder) => idsIn(readText(inDataRoot(folder, 'qa.json')) ?? '')),
  ]
}

/** Begin with the id of what they are about. */
function dialogueNames(): string[] {
  const folder = inDataRoot('kb')
  try {
    return reach(folder, () => fs.readdirSync(folder))
  } catch (error) {
    if (isMissing(error)) return []
    throw error
  }
}

const idsIn = (text: string) => [...text.matchAll(/"assignmentId":\s*"([^"]+)"/g)].map(([, id]) => id!)
