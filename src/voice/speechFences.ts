/** Keeps fenced blocks out of a reply that is read aloud while it arrives in pieces. */
interface FenceState {
  /** The run of marks that opened the current block. */
  marker: string
  /** The beginning of a line that may still turn out to open or close one. */
  carry: string
  /** Something of the current line was read already, so no fence can begin in it. */
  begun: boolean
}

export const newFenceState = (): FenceState => ({ marker: '', carry: '', begun: false })

const FENCE = /^ {0,3}(`{3,}|~{3,})[ \t]*(.*)$/s
const MAYBE_FENCE = /^\s{0,9}(?:`{1,10}|~{1,10})[ \t]{0,9}[\w-]{0,40}$/
/** Enough of such a line to know it by. */
const KNOWN = 200

const closes = (marker: string, [, run = '', info = '']: RegExpExecArray) =>
  run[0] === marker[0] && run.length >= marker.length && !info.trim()

/** Answers what of a new piece may be read. */
export function stripFencesStreaming(state: FenceState, chunk: string): string {
  const lines = (state.carry + chunk).split('\n')
  const rest = lines.pop()!
  let kept = ''
  for (const line of lines) {
    const fence = state.begun ? null : FENCE.exec(line)
    state.begun = false
    if (state.marker) {
      if (fence && closes(state.marker, fence)) state.marker = ''
    } else if (fence) state.marker = fence[1]!
    else kept += `${line}\n`
  }
  // A fence with a long title is one too, and has to wait for the end of its line.
  state.carry = !state.begun && (MAYBE_FENCE.test(rest) || FENCE.test(rest)) ? rest.slice(0, KNOWN) : ''
  if (state.marker || state.carry) return kept
  state.begun ||= rest !== ''
  return kept + rest
}

/** Answers what was held back when the reply has ended. */
export function flushFences(state: FenceState): string {
  const held = state.carry
  state.carry = ''
  return state.marker || FENCE.test(held) ? '' : held
}
