/** A second look at every question right after marking would cost a model call each, so nothing starts it. */
export const AUTO_REVIEW_AFTER_MARK = false

/** Assignments whose questions are being looked at again by themselves. */
export const autoReviewing = new Set<string>()
