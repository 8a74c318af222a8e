/** Tells by its words what a paper prints around its questions: to whom it belongs, who marks it, who made it. */
import { SUBJECT_NAMES } from '../../../common/assignment/subjects'
import { lexicon } from '../../../common/text/lexicon'

/**
 * `any` counts anywhere, the others only where a page or a part begins or ends: `sure` twice, because questions hardly have
 * such words, `head` in what is no sentence, and `both` beside another one or in an appeal.
 */
const find = lexicon<'any' | 'sure' | 'head' | 'both'>(`
any 得分 评分 评卷 阅卷 批阅人 批改人 复核人 本题得分 本大题 密封 弥封 装订 订装 密封线 弥封线 装订线 线内 线外 超过此线 按零分
any 请勿答题 请勿作答 请勿涂写 涂写 裁切 不要写字 答题 作答 条形码 转下页 接下页 接上页 下一页 翻到下一页 翻页 还有题 还有试题 未完 未完待续
sure 家长检查 妈妈的话 老师的话 自我评价 互评 批改日期 批阅日期 批阅时间 我的收获 我的疑问 我掌握 我能得 我给自己
sure 小贴士 漏题 交卷前 检查一遍 二维码 扫码 扫一扫 公众号 微课 参考答案 答案见 答案请见 版权 未经许可 不得翻印 翻印 盗版 严禁转载 严禁复印
sure 内部资料 侵权 必究 防伪 印装质量 咨询电话 服务热线 责任编辑 出版发行
sure 命题人 出卷人 审题人 审卷人 制卷人 本卷 全卷 卷面 答题卡 答题纸 空白页 闯过 家校联系 点个赞 你真棒 错题收集
head ${SUBJECT_NAMES.map((name) => `#年级${name}`).join(' ')}
head 第#学期 学期 学年 学年度 上册 下册 人教版 教科书
head 期末 期中 月考 统考 联考 考试 测试 检测 监测 测评 试卷 试题 复习卷 练习卷 满分 考场 考生 准考证 考号 座位号 命题 审核 校对 编写 制卷 教研组 备课组
head 练习册 作业本 课时 学案 导学 同步 精练 随堂 达标 提升 培优 冲刺 周周练 天天练 课课练 一课一练 每课一练 总复习 寒假作业 暑假作业 配套 教辅 丛书
head 出版社 报社 新课标 名校 名师 错题 错因 订正 正确率 用时 完成情况 签字 签名 寄语 评语 自评 评价 草稿 笔记 客服 微信
- 笔记本
both 题号 总分 等级 等第 分数 成绩 书写 姓名 班级 年级 #年级 小学 初中 高中 学校 学号 日期 时间 #分钟 分钟 #分 第#单元 单元 第#页 共#页 反思 小结 收获
both ${SUBJECT_NAMES.join(' ')} 练习 训练 作业 复习 预习 课堂 答案 解析 解答 参考 讲解 视频 音频 手机 资源 资料 获取 扫描
both 检查 认真 仔细 细心 整洁 整理 总结 做完 完成 结束 审题 教育 学习 别忘了 背面 反面 规定 家长 老师 教师 同学们 同学 小朋友 继续 后面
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
