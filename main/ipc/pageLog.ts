import { logLine } from '../base/log'
import { listen } from './handle'

const MESSAGE_MAX = 8000

/** Errors of the page reach the main log on a one-way message, so that a failing page need not wait. */
export function registerPageLog(): void {
  listen('log:render', (_from, level, msg) => {
    logLine('ui', `[${level || 'error'}] ${String(msg ?? '').slice(0, MESSAGE_MAX)}`)
  })
}
