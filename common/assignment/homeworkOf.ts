/** The homework that a dialogue belongs to, also one about a wrong question. File names have no colon. */
export const homeworkOf = (sessionId: string): string =>
  /^wrongmaster:?(.+)-[^-]+$/.exec(sessionId)?.[1] ?? sessionId
