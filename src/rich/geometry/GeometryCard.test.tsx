/*
 * Tests the geometry card against a fake `Applet` that records its commands and loads only when a
 * test calls `appletOnLoad`. That lets a test finish loads late or out of order.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { GeometryCard } from './GeometryCard'

type Options = { width: number; height: number; appletOnLoad: () => void }

let applets: Applet[] = []
class Applet {
  lines: string[] = []
  removed = false
  constructor(readonly options: Options) {
    applets.push(this)
  }
  inject(host: HTMLElement) {
    host.append('画板')
  }
  /**
   * A line with `?` stands for a command that the program rejects by throwing.
   */
  evalCommand(line: string) {
    if (line.includes('?')) throw new Error(`看不懂 ${line}`)
    this.lines.push(line)
  }
  remove() {
    this.removed = true
  }
}

beforeEach(() => {
  applets = []
  // `loadGeoGebraScript` hands out this class if it is there, so no script is fetched.
  window.GGBApplet = Applet as never
})
afterEach(() => {
  cleanup()
  delete window.GGBApplet
})

it('draws line by line, and anew when the commands change', async () => {
  const { rerender, container } = render(<GeometryCard code={' A=(0,0) \n\n  \nB=(4,0)'} />)
  await screen.findByText('画板')
  screen.getByText('GeoGebra 加载中…')
  act(() => applets[0]!.options.appletOnLoad())
  expect(screen.queryByText('GeoGebra 加载中…')).toBeNull()
  expect(applets[0]).toMatchObject({ lines: ['A=(0,0)', 'B=(4,0)'], options: { width: 520, height: 360 } })

  rerender(<GeometryCard code={'C=(1,1)\n??\nD=(2,2)'} fill />)
  expect([applets[0]!.removed, container.textContent]).toEqual([true, 'GeoGebra 加载中…'])
  await screen.findByText('画板')
  // The replaced applet finishes loading late; it must neither draw nor report, so its `lines`
  // stay at two.
  act(() => applets[0]!.options.appletOnLoad())
  act(() => applets[1]!.options.appletOnLoad())
  screen.getByText('部分作图指令执行失败：看不懂 ??')
  // `D=(2,2)` is missing because the failing line ends the run. Without a layout the width is 520,
  // and 520 × 0.72 = 374.4 is rounded down to 374.
  expect(applets[1]).toMatchObject({ lines: ['C=(1,1)'], options: { height: 374 } })
  expect(applets[0]!.lines).toHaveLength(2)
})

it('says that it cannot draw when it was built without the program for it', () => {
  delete window.GGBApplet
  render(<GeometryCard code="A=(0,0)" onFullscreen={() => {}} />)
  screen.getByText(/这个版本不能画图/)
  expect(screen.queryByRole('button')).toBeNull()
})
