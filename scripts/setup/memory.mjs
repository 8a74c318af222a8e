/**
 * For the application's process. The C library of Linux keeps what every thread needed for its largest photo, some
 * hundred megabytes in all, unless it is told to give back whatever is as large as this.
 */
export const GIVE_BACK = { MALLOC_MMAP_THRESHOLD_: '131072' }
