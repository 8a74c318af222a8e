/** Are told of the pupil's records that can't be read; start-up fills the list. */
export const onDamaged: ((file: string, partly: boolean) => void)[] = []

/** `partly` when the rest of it still shows. */
export const reportDamaged = (file: string, partly = false): void =>
  onDamaged.forEach((tell) => tell(file, partly))
