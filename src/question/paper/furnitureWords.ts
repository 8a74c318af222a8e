/** Tells by its words what a paper prints around its questions: to whom it belongs, who marks it, who made it. */
import { SUBJECT_NAMES } from '../../../common/assignment/subjects'
import { lexicon } from '../../../common/text/lexicon'

/**
 * `any` counts anywhere, the others only where a page or a part begins or ends: `sure` twice, because questions hardly have
 * such words, `head` in what is no sentence, and `both` beside another one or in an appeal.
 */
const find = lexicon<'any' | 'sure' | 'head' | 'both'>(`
any 得分 评分 评卷 阅卷 批阅人 批改人 复核人 本题得分 本大题 密封 弥封 装订 订装 密封线 弥封线 装订线 密封线内 装订线内 弥封线内 线内 线外 超过此线 按零分
any 请勿答题 请勿作答 请勿涂写 涂写 裁切 不要写字 答题 作答 条形码 转下页 接下页 接上页 下一页 翻页 翻到下一页 未完 未完待续
sure 家长签字 家长签名 家长检查 家长评价 家长寄语 家长意见 家长的话 妈妈的话 老师的话 教师的话 老师寄语 老师评价 教师评价 教师评语 自我评价 小组评价 综合评定 互评 师评
sure 批改日期 批阅日期 批阅时间 我的收获 我的疑问 我的表现 我学会了 我掌握 我能得 我得了 我给自己 学后反思 学习反思 课堂小结 错题订正 错因分析 小贴士 漏题 交卷前
sure 二维码 扫码 扫一扫 公众号 微课 参考答案 答案见 附册 答案册 版权 翻印 盗版 严禁转载 严禁复印 处调换 内部资料 侵权 必究 防伪 印装质量 服务热线 咨询电话 qq群 责任编辑 美编 印数
sure 不得翻印 未经许可 出版发行 今日得分 错题收集 答案请见 下载app 登录网站 答案在本书 检查一遍 家长电话 此页为 快乐寒假 快乐暑假 快乐假期 一分耕耘 今日事今日毕 书山有路 成功的一半
sure 命题人 出卷人 审题人 审卷人 制卷人 本卷 全卷 卷面 无试题 答题卡 答题纸 空白页 闯过 家校联系 点个赞 你真棒 继续加油 再接再厉 好好学习 天天向上 theend turnover
head ${SUBJECT_NAMES.map((name) => `#年级${name}`).join(' ')}
head 第#学期 学期 学年 学年度 上册 下册 人教版 教科书
head 期末 期中 月考 统考 联考 考试 测试 检测 监测 测评 试卷 试题 复习卷 练习卷 满分 考场 考生 准考证 考号 座位号 命题 审核 校对 编写 制卷 教研组 备课组
head 练习册 作业本 课时 学案 导学 同步 同步训练 精练 随堂 达标 提升 培优 冲刺 周周练 天天练 课课练 一课一练 每课一练 总复习 寒假作业 暑假作业 配套 教辅 丛书
head 少儿出版社 报社 新课标 学习手册 学习平台 质量调研 综合练习 配套练习 名校 名师 冲刺卷 附录 文化传媒 研究院 有限公司 教育出版社 新华书店 正版 错题 错因 订正 正确率 用时 完成情况 评语 自评 评价 草稿区 草稿纸 笔记 客服 封底 微信 网址
- 笔记本
both 题号 总分 等级 等第 分数 成绩 书写 姓名 班级 年级 #年级 小学 初中 高中 学校 学号 日期 时间 #分钟 分钟 #分 第#单元 单元 第#页 共#页 签字 签名 反思 小结 收获
both ${SUBJECT_NAMES.join(' ')} 练习 训练 作业 复习 预习 下一课 课堂 答案 解析 解答 参考 讲解 视频 音频 手机 资源 资料 获取 领取 扫描
both 检查 认真 仔细 细心 整洁 整理 总结 做完 完成 结束 审题 教育 学习 争取 别忘了 背面 反面 规定 家长 老师 教师 同学们 同学 小朋友 今天 我用了 继续 后面
both 相信 努力 进步 优异 优秀 挑战 成功 恭喜 祝贺 温馨提示 提示 注意事项
`)

/** ‹请认真检查，别漏题哦！› */
const APPEAL = /^\P{L}*(?:请|祝|同学|小朋友|温馨)|[！!]\P{L}*$|[哦吧啦]\P{L}*$/u
const SENTENCE = /[，。？；]/

export const lettersOf = (text: string): string => text.normalize('NFKC').replace(/[^\p{L}\p{N}]/gu, '')

/** Letters, and each number as one. */
const sizeOf = (text: string): number => text.normalize('NFKC').match(/\p{L}|\d+/gu)?.length ?? 0

/** Whether it has a word that questions don't use. */
export const namesPaper = (text: string): boolean => find(lettersOf(text)).some(({ kind }) => kind !== 'both')

/** Above the first question of a paper nothing else has such words. */
type Where = 'anywhere' | 'edge' | 'top'

/** Whether most of a line are words of the table. */
export function isAboutPaper(line: string, where: Where): boolean {
  const text = line.slice(0, 300)
  const isHead = !SENTENCE.test(text)
  const words = find(lettersOf(text)).filter(
    ({ kind }) => kind === 'any' || (where !== 'anywhere' && (kind !== 'head' || isHead)),
  )
  const isOwn = where === 'top' || words.some(({ kind }) => kind !== 'both') || APPEAL.test(text)
  const size = words.reduce((sum, word) => sum + sizeOf(word.text) * (word.kind === 'sure' ? 2 : 1), 0)
  return isOwn && size * 2 > sizeOf(text)
}
