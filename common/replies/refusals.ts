import { simplified } from '../text/simplified'

const anyOf = (words: string) => new RegExp(words.trim().split(/\s+/).join('|').replaceAll('_', ' '), 'i')

/** 抱歉，我无法…, where a pupil would say 不能 or 没有. */
const APOLOGISES =
  /^.{0,4}(?:抱歉|对不起|不好意思|遗憾)[^。\n]*(?:无法|未能|不确定|看不清|看不出|认不出|超出|错误|失败)/
const CANT = anyOf(`
无法 未能 没能 没法 没办法 不能 没有?[看收检识找任可理上加学听足文内作] 未检测 未识别 未在 无文字 看不清 看不到 看不出 认不出 打不开
不具备 不支持 损坏 失败 错误 超时 超出 频繁 繁忙 违反 敏感 can.?t cannot could.?n.?t could_not unable don.?t too_blurry`)
/** What it was sent, and what it was asked for. */
const ASKED = anyOf(`
图片 图像 照片 附件 文字 内容 信息 数据 系统 请求 要求 问题 任务 话题 意思 答案 回答 评价 点评 检查 提供
image photo request provide text help_with_that assist`)
/** How a service speaks to the one who asked, and of what it does with a photo. */
const SPEAKS = anyOf(`
抱歉 对不起 不好意思 您的[请问图] 您[上提发好重] 语言模型 助手 换个 稍后 版权 重新拍 重拍 重新上传 重新发送
识别 转写 辨认 检测 提取 读取 查看 加载 显示 损坏 违反 敏感
sorry apologi image assist`)

/** A refusal says so at once, while texts begin with a title. */
const START = 50
const LONGEST = 300

/** Whether a short reply only says that the model can't or won't. */
export function isRefusal(reply: string): boolean {
  const text = simplified(reply.trim())
  const start = text.split('\n', 1)[0]!.slice(0, START)
  return (
    text.length < LONGEST &&
    (APOLOGISES.test(start) || [CANT, ASKED, SPEAKS].every((words) => words.test(start)))
  )
}
