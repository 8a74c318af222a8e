/** What a page's frame and its card tell each other: every message is an object with one of these keys. */

/** Where something stands in the window, or in the frame's own view when the frame says it. */
export type FrameSelection = { text: string; x: number; y: number }
/** `seq` makes a repeated request a new one. */
type LocateRequest = { term: string; sentence: string; seq: number }
/** `level` is 1 for a section's heading, 2 for one below it, 3 for a line, and 0 for nothing. */
export type LocateResult = { n: number; top: number | null; level: number }
/** Without `stop` it starts a voice input; with it, it ends one and asks for its text. */
export type VoiceRequest = { id: string; stop: boolean }
type VoiceResult = { id: string; text: string; error?: string }

export type FromFrame = {
  __veskoPreviewHeight: number
  __veskoPreviewSel: FrameSelection | null
  __veskoPreviewFindRes: number
  __veskoPreviewLocateRes: LocateResult
  __veskoPreviewVoiceReq: VoiceRequest
  __veskoPreviewError: string
  __veskoPreviewLeave: true
  __veskoPreviewPong: true
  __veskoPreviewPrinted: string
}
export type ToFrame = {
  __veskoPreviewPing: true
  __veskoPreviewPrint: true
  __veskoPreviewFind: { term: string }
  __veskoPreviewLocate: LocateRequest
  __veskoPreviewVoiceRes: VoiceResult
}
