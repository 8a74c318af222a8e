type Domain = 'dialog' | 'analysis'

/**
 * Bookkeeping of everything that can be aborted, by domain and by the page's request id. Aborting leaves a
 * handle registered; its caller removes it when the request has settled.
 */
export class OpRegistry {
  private readonly dialog = new Set<AbortController>()
  private readonly analysis = new Set<AbortController>()
  private readonly byReqId = new Map<string, AbortController>()

  add(handle: AbortController, domain: Domain, reqId?: string): void {
    if (domain === 'analysis') this.analysis.add(handle)
    else this.dialog.add(handle)
    if (reqId) this.byReqId.set(reqId, handle)
  }

  remove(handle: AbortController): void {
    this.dialog.delete(handle)
    this.analysis.delete(handle)
    for (const [id, mapped] of this.byReqId) if (mapped === handle) this.byReqId.delete(id)
  }

  /** Answers how many of the ids had a running request. */
  abortByReqIds(ids: string[]): number {
    return abortEach(ids.flatMap((id) => this.byReqId.get(id) ?? []))
  }

  abortDialog(): number {
    return abortEach([...this.dialog])
  }

  abortAnalysis(): number {
    return abortEach([...this.analysis])
  }

  abortAll(reason?: DOMException): number {
    return abortEach([...this.dialog, ...this.analysis], reason)
  }

  get dialogSize(): number {
    return this.dialog.size
  }

  get analysisSize(): number {
    return this.analysis.size
  }

  get reqIdCount(): number {
    return this.byReqId.size
  }
}

function abortEach(handles: AbortController[], reason?: DOMException): number {
  // Any other kind of reason would hide from everybody that the failure was an abort.
  for (const handle of handles) handle.abort(reason)
  return handles.length
}
