import { simplified } from '../../common/text/simplified'

/** The question that the pupil has reached, as its prompt asks for it: "第3题", or nothing. */
export function progressIn(reply: string): string {
  const [, number] = /第\s*(\d{1,3})\s*题/.exec(simplified(reply)) ?? []
  return number && !reply.includes('识别不出') ? `第${number}题` : ''
}
