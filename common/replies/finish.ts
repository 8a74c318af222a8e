/** What a service says when its own filter stopped a reply. */
export const FILTERED = 'content_filter'

/** Whether a reply ended before its end, as the service's reason for ending it tells. */
export const isCutOff = (reason: string): boolean => reason === 'length' || reason === FILTERED
