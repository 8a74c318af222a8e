/** Are told of the pupil's records that can't be read; start-up fills the list. */
export const onDamaged: ((file: string) => void)[] = []

export const reportDamaged = (file: string): void => onDamaged.forEach((tell) => tell(file))
