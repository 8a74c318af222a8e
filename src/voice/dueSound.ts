/** Nobody listens longer to nothing: by then the pupil has read the words himself. */
const PATIENCE_MS = 10_000

/** A service that takes what it is to say and never answers. */
export class NoSound extends Error {
  constructor() {
    super('语音服务一直没有回应')
  }
}

/** The sound of words whose turn to be heard has come; fails with `NoSound` when it doesn't come in time. */
export function dueSound<T>(sound: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new NoSound()), PATIENCE_MS)
    sound.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
