import { whenFree } from '../base/busy'
import { readText, writeLater } from '../base/files'
import { inDataRoot } from '../base/dataRoot'
import { inLine } from '../base/inLine'

/** Named so that no backup takes it along. */
const file = () => inDataRoot('parents-underway.tmp')

/** Keeps the titles of the homework whose photos are on their way; none takes them back. */
export const noteUnderway = (titles: readonly string[]): Promise<void> =>
  inLine('parents-underway', () => writeLater(file(), titles.join('」「')))

/** What was still on its way when the application ended. */
export const cutUnderway = (): Promise<string> => whenFree(() => readText(file()) ?? '')
