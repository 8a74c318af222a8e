import { simplified } from '../text/simplified'

const anyOf = (words: string) => new RegExp(words.trim().split(/\s+/).join('|').replaceAll('_', ' '), 'i')

/** What it was sent, and what it was asked for, which 抱歉，我无法… tells as well, whatever follows. */
const ASKED = `
[图照][片像] 张图 图中 图像 录音 音频 内容 文字 网络 服务 系统 功能 话题 问题 [的个该此][请要]求 [个项]任务 识别 辨[认识] 转写 读取 查看 处理 提供
我无法[回生] 模型， ^[很非常]*抱歉，我?无法 稍后[再重]试 image text request help_with provide`
const FAILS = `
无法 无[文内] 未能 没能 未[检识收提通发包] 没有?办?法 没有?[检收识附上传加] 没有?学[会习] 没有?看到 没有?找到相关 没有[图文字可任权] 没有提供 [看认听]不[清到] 不了 尚未 暂不
我不能[处识查提回协完帮生讨聊] 不能[查识] 不支持 不具备 不方便 失败 失效 异常 出错 超时 维护 过多 为空 空白[的图] 太模糊 [片像]不够?清[晰楚] 稍后[再重]试
请您?先?上传 i_can.?t i_cannot unable too_blurry`
/** How a service speaks to the one who asked. */
const SPEAKS = `
^.{0,5}(?:抱歉|对不起|不好意思|遗憾|sorry) 您上传 您还没 您[发可] 为您 [言本]模型 助手 敏感 违规 们聊 换个[话问]题 发给我 打出来
[重新再][拍发传录上] 请[换更旋压] 请?稍[后候] 请.{0,6}重试 请检查 请提供 ，无法[识辨转打解处读显看] ^i_can unable image as_an_ai`
const SIGNS = [FAILS, ASKED, SPEAKS].map(anyOf)

/** Terse refusals lack one of the other two signs, and have hardly another character. */
const MORE = `一你这里太很哎哦呀呢啦啊吧吗次下遍把摄以被是开接迹作业服务器统络连当准确楚晰送功其由于暂需质量何效光
形语复息已滤尺寸糟糕实在析数据少曝度歪足便体页全反使定拒绝修靠近响应都掉分率似乎低高
根相关答测信用线方向丢糊黑潦草乱难暗大小低遮挡住倒损坏缩会音整现格式合限制继续建议麻烦亲面示满包含加载`
const KNOWN = (ASKED + FAILS + SPEAKS + MORE).replace(/\P{Script=Han}/gu, '')
const OTHERS = new RegExp(`[^A-Z${KNOWN}\\P{L}]`, 'u')

/** 同学你好， and 感谢您的理解！ say nothing about it. */
const POLITE =
  /^(?:(?:亲爱的|尊敬的|各位|同学|朋友|孩子|用户|老师|hello|hi|[小您你们好呀])+[\s，,。！!：:]+)+|(?:十分|非常)?(?:感谢|谢谢|thank)[^。！!]{0,12}[。！!]?$/gi

const START = 60
const LONGEST = 300

/** Whether a short reply only says that the model can't or won't: at once, while texts begin with a title. */
export function isRefusal(reply: string): boolean {
  const text = simplified(reply.trim()).replace(POLITE, '').trim()
  const start = text.split('\n', 1)[0]!.slice(0, START)
  const [fails, ...signs] = SIGNS.map((words) => words.test(start))
  const isOne = signs.every(Boolean) || (signs.some(Boolean) && !OTHERS.test(text))
  return text.length < LONGEST && !!fails && isOne
}
