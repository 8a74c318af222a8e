import { STAGES } from '../assignment/types'
import type { CameraView, ModelSlots, ModelStages, QuarterTurn, Stage } from '../records/settings'

export function normalizeStage(raw: unknown): Stage | null {
  return STAGES.find((stage) => stage.key === raw)?.key ?? null
}

/** One record for each stage, made one by one so that no two stages share theirs. */
export function eachStage(make: (stage: Stage) => ModelSlots): ModelStages {
  return { primary: make('primary'), junior: make('junior'), senior: make('senior') }
}

export function isValidModelStages(value: unknown): value is ModelStages {
  return isRecord(value) && STAGES.every((stage) => isRecord(value[stage.key]))
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The nearest quarter turn, halves upward; anything but a finite number counts as none. */
function quarterTurn(value: unknown): QuarterTurn {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0
  const quarters = Math.round(value / 90) % 4
  return (((quarters + 4) % 4) * 90) as QuarterTurn
}

/** A complete camera view from whatever an older or hand-edited file holds. */
export function normalizeCamera(raw: unknown): CameraView {
  const view = isRecord(raw) ? raw : {}
  return {
    deviceId: typeof view.deviceId === 'string' ? view.deviceId : '',
    mirrored: Boolean(view.mirrored),
    flipV: Boolean(view.flipV),
    rotate: quarterTurn(view.rotate),
    afterRotate: quarterTurn(view.afterRotate),
  }
}
