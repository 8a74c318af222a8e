import { expect, test } from 'vitest'
import { DEFAULT_AUTO_EXEC } from './types'
import type { JobMeta } from '../records/job'
import { planAnalysis } from './plan'

const assignment = { images: { before: ['1.jpg', '2.jpg'], after: [] }, autoExec: { practiceMap: false } }

test.each<[JobMeta | undefined, string, number, number]>([
  [undefined, 'mapBrief previewBrief', 2, 12],
  [{ force: true }, 'mapBrief previewBrief practiceMap', 5, 12],
  [{ contentOnly: true, force: true }, '', 0, 2],
  [{ preserveContent: true }, 'mapBrief previewBrief', 2, 2],
  [{ practicePane: 'preview' }, 'practicePreview', 3, 3],
  [{ regenPane: 'map' }, 'mapBrief practiceMap', 4, 4],
  [{ regenPane: 'map', regenItems: { list: true } }, 'previewBrief', 1, 1],
  [{ regenPane: 'preview' }, 'previewBrief practicePreview', 4, 4],
  [{ regenPane: 'preview', regenItems: {} }, '', 0, 1],
  [{ regenPane: 'elsewhere' }, 'mapBrief previewBrief', 2, 12],
])('%j makes %s', (meta, on, lanes, total) => {
  const plan = planAnalysis(meta, assignment, { autoExec: DEFAULT_AUTO_EXEC })
  const names = ['mapBrief', 'previewBrief', 'practiceMap', 'practicePreview'] as const
  expect(names.filter((name) => plan.switches[name]).join(' ')).toBe(on)
  expect([plan.lanes, plan.total]).toEqual([lanes, total])
})
