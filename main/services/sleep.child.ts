import fs from 'node:fs'
import { watchSleep } from '../base/awake'
import { SiliconFlowClient } from './llmClient'
import { withRetry } from './retry'
import { runAnalysisOp } from '../operations/ops'

// Asks the service at the given address one question as a job does, and tells what came of it.
watchSleep()
// As a computer that sleeps, until the test closes this end.
process.once('message', () => fs.readFileSync(0))
const limit = { timeoutMs: 8000, timeoutMsg: '耗时过久' }
const client = new SiliconFlowClient(process.argv[2]!, 'key')
const answer = runAnalysisOp(limit, (signal) =>
  withRetry(() => client.chat([{ role: 'user', content: '检查' }], { signal, silent: true }), { signal }),
)
process.stdout.write(await answer.catch((error: unknown) => `✗ ${String(error)}`))
process.exit()
