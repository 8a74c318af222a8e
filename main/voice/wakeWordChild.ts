// The wake-word engine's own process: the library ends its process when a model is broken.
import { WakeDetector } from './wakeWordEngine'
import type { EngineReply, EngineRequest } from './wakeWordProcess'

const [modelDir = '', keywordsFile = ''] = process.argv.slice(2)
const detector = new WakeDetector(modelDir, keywordsFile)

function answer(request: EngineRequest): EngineReply['value'] {
  if (request.do === 'start') return detector.start()
  if (request.do === 'feed') return detector.feed(request.samples)
  detector.reset()
  detector.stop()
  return undefined
}

process.on('message', (request: EngineRequest) => {
  let reply: EngineReply
  try {
    reply = { id: request.id, value: answer(request) }
  } catch (error) {
    reply = { id: request.id, error: (error as Error).message }
  }
  process.send!(reply)
})
// The application has gone, however it ended.
process.on('disconnect', () => process.exit())
