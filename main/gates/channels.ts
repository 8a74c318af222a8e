import { handle } from '../ipc/handle'
import { quizTurn } from './quiz'

export function registerGateChannels(): void {
  handle('quiz:turn', (_from, request) => quizTurn(request))
}
