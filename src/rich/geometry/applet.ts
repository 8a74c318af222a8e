/** The outside program that draws geometry, fetched when the first drawing is shown. */

export type DrawingBoard = { evalCommand(command: string): unknown; remove(): void }
export type Applet = Partial<DrawingBoard> & { inject(host: HTMLElement): void }
type AppletClass = new (
  options: Record<string, unknown> & { appletOnLoad: (board?: DrawingBoard) => void },
  html5: boolean,
) => Applet

declare global {
  interface Window {
    GGBApplet?: AppletClass
  }
}

/** The digest belongs to one release of the script: without it, or with another script, nothing is run. */
const GEOGEBRA_SCRIPT_URL = (import.meta.env.VITE_GEOGEBRA_SCRIPT_URL ?? '') as string
const GEOGEBRA_SCRIPT_DIGEST = (import.meta.env.VITE_GEOGEBRA_SCRIPT_DIGEST ?? '') as string

/** Some builds have no program to draw with. */
export const canDraw = (): boolean =>
  !!window.GGBApplet || (!!GEOGEBRA_SCRIPT_URL && !!GEOGEBRA_SCRIPT_DIGEST)

let loading: Promise<AppletClass> | undefined

export function loadGeoGebraScript(): Promise<AppletClass> {
  if (window.GGBApplet) return Promise.resolve(window.GGBApplet)
  loading ??= load().finally(() => {
    // A failure is forgotten, so that the next drawing tries again: this page may stay open for days.
    loading = undefined
  })
  return loading
}

function load(): Promise<AppletClass> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const fail = () => {
      script.remove()
      reject(new Error('GeoGebra 脚本加载失败（需要联网）'))
    }
    script.async = true
    script.src = GEOGEBRA_SCRIPT_URL
    script.integrity = GEOGEBRA_SCRIPT_DIGEST
    script.crossOrigin = 'anonymous'
    script.onerror = fail
    script.onload = () => (window.GGBApplet ? resolve(window.GGBApplet) : fail())
    document.head.append(script)
  })
}
