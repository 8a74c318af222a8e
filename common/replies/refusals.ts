import { simplified } from '../text/simplified'

const anyOf = (words: string) => new RegExp(words.trim().split(/\s+/).join('|').replaceAll('_', ' '), 'i')

/** What it was given or asked for, which 抱歉，我无法… tells as well. */
const GIVEN = anyOf(`
图[片像中] 照片 张图 重拍 录音 音频 文件 内容 文字 作文 识别 生成 请求 要求 问题 话题 任务 帮助 系统 服务 网络 版权
(?:抱歉|对不起)，我.{0,4}无法 模型 image photo audio request help_with_that`)
const FAILS = anyOf(`
无法 不[能便支具清] 没 未 [看听认读]不 失败 异常 超时 繁忙 频繁 can.?t cannot unable not_able too_blurry`)
/** How a service speaks to the one who asked; a tutor says 再试一次 and 我们换个问题 as well. */
const SPEAKS = anyOf(`
^[^，：]{0,3}(?:抱歉|遗憾)， ^(?:对不起|不好意思)，[我这图] ，我.{0,4}无法 [言本]模型 您(?:上传|发|提供|的[请问])
重新?(?:上传|拍|发|录制) 重试 再[拍发传]一 请先?上传 请提供 稍后 换一张 换个?话题 们聊 敏感 违规 发给我 打出来
[图照]片太 too_blurry ^i.m_ ^sorry,_i_ please_(?:attach|provide|take|upload)`)
/** 无法识别。 照片模糊不清，无法转写。 */
const TERSE =
  /^\P{L}*(?:[^：]{0,9}(?:图片|照片|录音)[^：]{0,9})?(?:无法|未能?|[没无]有?)(?:准确|可识别的|任何)?(?:识别|读取|辨认|检测|转写|打开|文字)(?:[^，的][^，]{0,12})?$/u

const START = 60
const LONGEST = 300

/** Whether a short reply only says that the model can't or won't: at once, while texts begin with a title. */
export function isRefusal(reply: string): boolean {
  const text = simplified(reply.trim())
  const start = text.split('\n', 1)[0]!.slice(0, START)
  const isOne = TERSE.test(text) || [GIVEN, FAILS, SPEAKS].every((words) => words.test(start))
  return isOne && text.length < LONGEST
}
