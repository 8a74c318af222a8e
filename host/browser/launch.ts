// Starts the browser process.
import { spawn, type ChildProcess } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { browserSwitches, commandLine } from '../command-line'
import { getPath } from '../identity'
import { Connection } from './connection'
import { findBrowser } from './find'
import { freeProfile, settleProfile } from './profile'

export type Launched = {
  process: ChildProcess
  connection: Connection
  /** Address for a debugger; only tests get one. */
  devTools: Promise<string>
}

/** Without a display, and in a test, the windows exist all the same, only nobody sees them. */
export const isHeadless = (): boolean =>
  commandLine.hasSwitch('headless') ||
  !!process.env.HOST_CONTROL ||
  (process.platform === 'linux' && !process.env.DISPLAY)

const OFF = [
  'Translate',
  'OptimizationHints',
  'MediaRouter',
  'GlobalMediaControls',
  'DialMediaRouteProvider',
  // Every process takes its time to start, just when the window waits for its own.
  'SpareRendererForSitePerProcess',
]

const SWITCHES = [
  '--remote-debugging-pipe',
  // Removes the bar that warns of the switches below.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-sync',
  '--disable-quic',
  `--disable-features=${OFF.join()}`,
  '--autoplay-policy=no-user-gesture-required',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
]

const HEADLESS = ['--headless=new', '--disable-gpu', '--enable-unsafe-swiftshader']

export async function launch(bootUrl: string, port: number, debuggable: boolean): Promise<Launched> {
  const program = findBrowser()
  const profile = join(getPath('sessionData'), 'Chromium')
  mkdirSync(profile, { recursive: true })
  await freeProfile(profile)
  settleProfile(profile)

  const headless = isHeadless()
  const language = commandLine.getSwitchValue('lang')
  const child = spawn(
    program,
    [
      ...SWITCHES,
      ...(headless ? HEADLESS : process.platform === 'linux' ? ['--ozone-platform=x11'] : []),
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...(debuggable ? ['--remote-debugging-port=0'] : []),
      `--user-data-dir=${profile}`,
      `--host-resolver-rules=MAP ${new URL(bootUrl).hostname}:80 127.0.0.1:${port}`,
      ...browserSwitches(),
      `--app=${bootUrl}`,
    ],
    {
      // A group of its own: Ctrl+C in the terminal reaches the application, which then closes its windows in order.
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: language ? { ...process.env, LANGUAGE: language } : process.env,
    },
  )
  const kill = () => child.kill('SIGKILL')
  process.once('exit', kill)
  child.once('exit', () => process.off('exit', kill))
  const [, , errors, output, input] = child.stdio
  const connection = new Connection(output as Writable, input as Readable)
  return { process: child, connection, devTools: watchErrors(child, errors as Readable) }
}

/** Finds the debugger's address in what the browser says, and passes its last words on when it can't start. */
function watchErrors(child: ChildProcess, errors: Readable): Promise<string> {
  let tail = ''
  const started = Date.now()
  return new Promise((resolve) => {
    errors.setEncoding('utf8').on('data', (text: string) => {
      tail = (tail + text).slice(-4000)
      const address = /DevTools listening on (ws:\/\/\S+)/.exec(tail)?.[1]
      if (address) resolve(address)
    })
    child.once('exit', (code) => {
      if (code && Date.now() - started < 5000)
        console.error(`Chromium ended with code ${code}:\n${tail.trim()}`)
    })
  })
}
