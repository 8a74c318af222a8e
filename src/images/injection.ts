/** Hands a cut-out picture to whatever takes questions at the moment. */
type Sink = (dataUrl: string) => void

const sinks: { sink: Sink }[] = []

/** The sink registered last takes the pictures. Answers how to take it out again. */
export function registerImageInjector(sink: Sink): () => void {
  const entry = { sink }
  sinks.push(entry)
  return () => {
    const at = sinks.indexOf(entry)
    if (at >= 0) sinks.splice(at, 1)
  }
}

/** Answers whether somebody took the picture. */
export function injectImage(dataUrl: string): boolean {
  const top = sinks.at(-1)
  if (!dataUrl || !top) return false
  top.sink(dataUrl)
  return true
}
