import type { TutorMode } from '../records/assignment'

/** How long a spoken lecture is to last; buttons, records and prompts say these numbers. */
export const TUTOR_MINUTES: Readonly<Record<TutorMode, number>> = { fast: 5, deep: 10 }
