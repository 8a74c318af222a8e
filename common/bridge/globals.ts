import type { CamAPI, HistoryAPI, VeskoAPI } from './tables'

/** Each window finds exactly one of these; an older bridge may lack single members of it. */
declare global {
  var veskoAPI: Partial<VeskoAPI> | undefined
  var camAPI: Partial<CamAPI> | undefined
  var historyAPI: Partial<HistoryAPI> | undefined
}
