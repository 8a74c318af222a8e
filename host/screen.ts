// The display that the windows lie on. Without one it is a fixed rectangle, which tests can change.
import { EventEmitter } from 'node:events'

export type Rectangle = { x: number; y: number; width: number; height: number }

let bounds: Rectangle = { x: 0, y: 0, width: 1440, height: 900 }
let workArea: Rectangle = bounds

export function setDisplay(area: Rectangle, work: Rectangle = area): void {
  bounds = area
  workArea = work
}

const display = () => ({
  id: 1,
  label: '',
  scaleFactor: 1,
  rotation: 0,
  internal: true,
  bounds: { ...bounds },
  size: { width: bounds.width, height: bounds.height },
  workArea: { ...workArea },
  workAreaSize: { width: workArea.width, height: workArea.height },
})

class Screen extends EventEmitter {
  getPrimaryDisplay = display
  getAllDisplays = () => [display()]
  getDisplayMatching = (_area: Rectangle) => display()
  getDisplayNearestPoint = (_point: { x: number; y: number }) => display()
}

export const screen = new Screen()
