// Stands in for the outside service that marks photos of finished homework: one call hands a page in, others ask
// how far it is, and an address gives the picture that the service turned and straightened.
import type { ServerResponse } from 'node:http'
import sharp from 'sharp'
import { markResults } from '../samples/marks'
import { recognise } from '../samples/recognise'
import { sendJson, startService, type Received, type Service } from './service'

/** What one call gets: content, a status with a text, a text that is no JSON, or nothing until the client leaves. */
export type MarkingReply = object | { status: number; text?: string } | string | 'stall'

export interface MarkedPhoto {
  submit?: MarkingReply
  /** Answers to the queries in turn; the last one serves all further ones. */
  queries?: MarkingReply[]
}

export interface MarkingService extends Service {
  /** Address as the application takes it. */
  markUrl: string
  /** What each photo gets, in the order in which they are handed in; without an entry it is marked naturally. */
  photos: MarkedPhoto[]
  /** Whether content comes inside the gateway's envelope or bare. */
  enveloped: boolean
  /** When set, every other key is refused. */
  key?: string
  /** The corrected picture; without it the photo itself comes back. */
  picture?: { status?: number; type?: string; body?: Buffer }
}

interface Task {
  photo: Buffer
  script: MarkedPhoto
  queries: number
}

const PREFIX = '/agent_api/agent'

export async function startMarkingService(): Promise<MarkingService> {
  const tasks: Task[] = []
  const service = await startService(async (request, response) => {
    if (request.path.startsWith('/pictures/')) return sendPicture(request, response)
    const action = /^\/agent_api\/agent\/home_work\/mark\/(submit|query)$/.exec(request.path)?.[1]
    // The real gateway doesn't say either that this header is what it misses.
    if (!action || request.headers.servicename !== 'ask_echo') {
      response.writeHead(404)
      return void response.end()
    }
    if (marking.key && request.headers.authorization !== `Bearer ${marking.key}`) {
      return sendJson(response, { message: 'invalid api key' }, 401)
    }
    const body = request.json as { bot_id: string; image_base64?: string; task_id?: string }
    if (action === 'submit') {
      const photo = Buffer.from(body.image_base64!.split(',')[1]!, 'base64')
      const script = marking.photos[tasks.length] ?? {}
      const id = tasks.push({ photo, script, queries: 0 }) - 1
      return send(response, script.submit ?? { task_id: String(id), preprocessed_image_url: pictureOf(id) })
    }
    const task = tasks[Number(body.task_id)] ?? tasks.at(-1)!
    const { queries } = task.script
    const turn = task.queries++
    if (queries) return send(response, queries[turn] ?? queries.at(-1)!)
    return send(response, turn < 1 ? { status: 'running', mark_results: [] } : await marked(task.photo))
  })

  const pictureOf = (id: number) => `${service.url}/pictures/${id}`

  function sendPicture(request: Received, response: ServerResponse): void {
    const { status = 200, type = 'image/jpeg', body } = marking.picture ?? {}
    response.writeHead(status, { 'Content-Type': type })
    response.end(body ?? tasks[Number(request.path.split('/').at(-1))]?.photo)
  }

  function send(response: ServerResponse, reply: MarkingReply): void {
    if (reply === 'stall') return
    if (typeof reply === 'string') return void response.end(reply)
    if ('status' in reply && typeof reply.status === 'number') {
      response.writeHead(reply.status)
      return void response.end('text' in reply ? reply.text : '')
    }
    const envelope = { ResponseMetadata: { RequestId: 'r-1' }, Result: reply }
    sendJson(response, marking.enveloped ? envelope : reply)
  }

  const marking: MarkingService = Object.assign(service, {
    markUrl: service.url + PREFIX,
    photos: [],
    enveloped: true,
  })
  return marking
}

/** What the samples know about the photo; a page without questions has no marks. */
async function marked(photo: Buffer): Promise<object> {
  const { width, height } = (await sharp(photo).metadata()).autoOrient
  const place = await recognise(photo)
  return {
    status: 'success',
    mark_results: place.paper ? markResults(place.paper, place.page, width, height) : [],
    usage: { prompt_tokens: 1800, completion_tokens: 420, total_tokens: 2220 },
  }
}
