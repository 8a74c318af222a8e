import type { Assignment, AutoExecConfig } from '../records/assignment'
import type { Job, JobMeta, RegenItems } from '../records/job'
import type { AppSettings } from '../records/settings'
import { DEFAULT_AUTO_EXEC, resolveAutoExec } from './types'

export type LaneSwitches = Pick<
  AutoExecConfig,
  'mapBrief' | 'previewBrief' | 'practiceMap' | 'practicePreview'
>

/** What an analysis does, worked out of its options before anything is read or written. */
export interface AnalysisPlan {
  regenPane: 'map' | 'preview' | null
  /** The stored text is the only material: no photo is read and the text stays. */
  reusesContent: boolean
  switches: LaneSwitches
  /** Requests for generated material. */
  lanes: number
  /** Photos to be read. */
  photos: number
  total: number
}

const NONE: LaneSwitches = {
  mapBrief: false,
  previewBrief: false,
  practiceMap: false,
  practicePreview: false,
}

/** The knowledge list has a pane of its own and is made with the mind map only when it is chosen. */
const WHOLE_PANE: RegenItems = { brief: true, detailed: true, fast: true, deep: true, practice: true }

/** Beside the lanes, a run that reads photos counts this many steps more than it has photos. */
const LANE_STEPS = 10

/** Whether a job reads the photos anew; all other work leaves the recognised content as it is. */
export const rewritesContent = ({ kind, meta }: Pick<Job, 'kind' | 'meta'>): boolean =>
  kind === 'analyze-assignment' && !meta?.regenPane && !meta?.practicePane && !meta?.preserveContent

export function planAnalysis(
  meta: JobMeta = {},
  assignment: Pick<Assignment, 'images' | 'autoExec'>,
  settings: Pick<AppSettings, 'autoExec'> | undefined,
): AnalysisPlan {
  const regenPane = meta.regenPane === 'map' || meta.regenPane === 'preview' ? meta.regenPane : null
  const reusesContent = Boolean(regenPane || meta.practicePane || meta.preserveContent)
  const switches = switchesOf(meta, regenPane, () => resolveAutoExec(assignment, settings))
  const { mapBrief, previewBrief, practiceMap, practicePreview } = switches
  const lanes =
    Number(mapBrief) + Number(previewBrief) + 3 * Number(practiceMap) + 3 * Number(practicePreview)
  const photos = reusesContent ? 0 : (assignment.images?.before ?? []).length
  const total = reusesContent ? Math.max(1, lanes) : photos + (meta.contentOnly ? 0 : LANE_STEPS)
  return { regenPane, reusesContent, switches, lanes, photos, total }
}

function switchesOf(
  meta: JobMeta,
  regenPane: AnalysisPlan['regenPane'],
  usual: () => AutoExecConfig,
): LaneSwitches {
  if (meta.contentOnly) return NONE
  if (meta.practicePane) {
    return {
      ...NONE,
      practiceMap: meta.practicePane === 'map',
      practicePreview: meta.practicePane === 'preview',
    }
  }
  const { brief = false, list = false, practice = false } = meta.regenItems ?? WHOLE_PANE
  if (regenPane === 'map') return { ...NONE, mapBrief: brief, previewBrief: list, practiceMap: practice }
  if (regenPane === 'preview') return { ...NONE, previewBrief: brief, practicePreview: practice }
  return meta.force ? DEFAULT_AUTO_EXEC : usual()
}
