import { afterEach, expect, it, test, vi } from 'vitest'
import { DEFAULT_SUBJECTS } from '../../common/assignment/subjects'
import type { AppSettings } from '../../common/records/settings'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { registerAssignment } from '../assignment/save'
import { fakeBridge } from '../bridge'
import { applySettings } from '../window/settings'
import messages from './messages.txt?raw'
import { Registration } from './registration'

vi.mock('../assignment/save', () => ({ registerAssignment: vi.fn(() => Promise.resolve(true)) }))
afterEach(() => fakeBridge(null))

async function registered(form: Registration): Promise<string> {
  await form.submit()
  const { subject, type, title } = vi.mocked(registerAssignment).mock.lastCall![0]
  return [subject || '-', type, title].join(' | ')
}

test.each([
  ['口算一页', '数学 | paper | 口算一页'],
  ['语文还要抄写生字', '语文 | copy | 抄写生字'],
  ['英语还得听写单词', '英语 | copy | 听写单词'],
  ['翻译《狼》', '语文 | paper | 翻译《狼》'],
  ['《岳阳楼记》翻译', '语文 | paper | 《岳阳楼记》翻译'],
  ['作文，题目是难忘的一天', '语文 | essay | 作文：难忘的一天'],
  ['写一篇400字作文，题目《我的同桌》', '语文 | essay | 写一篇400字作文：《我的同桌》'],
  ['课本练习八第1、3、5题', '数学 | paper | 课本练习八第1、3、5题'],
  ['练习册第30页', '- | paper | 练习册第30页'],
  ['妈妈，语文作业', '语文 | paper | 语文作业'],
  ['图片有点模糊，我打字说一遍：\n数学作业。', '数学 | paper | 数学作业'],
  ['垃圾分类实践活动', '- | other | 垃圾分类实践活动'],
  ['背Unit 3单词', '英语 | recite | Unit 3单词'],
  ['背Unit 3单词，明天听写\npen 钢笔\nruler 尺子\neraser 橡皮', '英语 | recite | Unit 3单词'],
  [
    '背诵第三单元词语\n秋高气爽　天高云淡\n层林尽染　叠翠流金\n家长签字：',
    '语文 | recite | 背诵第三单元词语',
  ],
  ['背单词 Unit 3\npen 钢笔\nruler 尺子\n明天抽查！', '英语 | recite | 单词 Unit 3'],
  ['静夜思\n床前明月光，\n疑是地上霜。\n收到请回复', '语文 | recite | 静夜思'],
  ['每个抄四遍\npen 钢笔\nruler 尺子\neraser 橡皮', '英语 | copy | 每个抄四遍'],
  ['生字：\n诗 村 童\n每个写一行', '语文 | copy | 每个写一行'],
  ['要背的：春天来了 第二段', '语文 | recite | 春天来了 第二段'],
  ['语文作业：背诵第二段：燕子去了，有再来的时候。', '语文 | recite | 背诵第二段：燕子去了'],
  ['今天背《守株待兔》\n宋人有耕者。\n田中有株。', '语文 | recite | 守株待兔'],
  ['背诵《春雨》这段：\n小雨沙沙地下着，\n小草醒了。', '语文 | recite | 春雨'],
  ['床前明月光，疑是地上霜。\n举头望明月，低头思故乡。\n这首诗今晚背会', '语文 | recite | 床前明月光'],
  ['背诵古诗\n静夜思\n床前明月光，\n疑是地上霜。', '语文 | recite | 静夜思'],
  ['背三角函数公式', '数学 | recite | 三角函数公式'],
  ['背诵《静夜思》', '语文 | recite | 静夜思'],
  ['背完第三单元单词', '英语 | recite | 背完第三单元单词'],
  ['背完形填空词组', '英语 | recite | 完形填空词组'],
  ['背诵：日积月累', '语文 | recite | 日积月累'],
  ['现在完成时练习', '英语 | paper | 现在完成时练习'],
  ['三、四单元词语抄写', '语文 | copy | 三、四单元词语抄写'],
  ['二、三角形的面积练习', '数学 | paper | 三角形的面积练习'],
  ['预习《背影》', '语文 | preview | 背影'],
  // What a task begins with isn't taken for the words around it.
  ['请有感情地朗读课文', '语文 | reading | 有感情地朗读课文'],
  ['得数是10的加法', '数学 | paper | 得数是10的加法'],
  ['数学想想做做第3题', '数学 | paper | 数学想想做做第3题'],
  ['我要写想象作文', '语文 | essay | 写想象作文'],
  ['我要弹钢琴', '音乐 | other | 弹钢琴'],
  ['老师让我们口算两页', '数学 | paper | 口算两页'],
  ['妈妈说要背古诗', '语文 | recite | 古诗'],
  ['记单词20分钟', '英语 | recite | 记单词20分钟'],
  ['下周三前完成英语手抄报', '英语 | other | 英语手抄报'],
  ['我的家乡作文', '语文 | essay | 我的家乡作文'],
  ['口算题卡第20页（家长签字）', '数学 | paper | 口算题卡第20页'],
  ['【数学】数学书第45页', '数学 | paper | 数学书第45页'],
  ['今天数学作业两页', '数学 | paper | 数学作业两页'],
  ['数学家庭作业：练习册第8页', '数学 | paper | 练习册第8页'],
  ['语文作业1.抄写生字2.背课文', '语文 | copy | 抄写生字'],
  ['明天数学测验，复习第二单元', '数学 | other | 复习第二单元'],
  ['阅读课外书30分钟', '语文 | reading | 阅读课外书30分钟'],
  ['默U3单词', '英语 | copy | 默U3单词'],
  ['竖笛练习', '音乐 | other | 竖笛练习'],
  ['音乐练习册第3页', '音乐 | paper | 音乐练习册第3页'],
  ['背诵给家长听', '语文 | recite | 背诵给家长听'],
  ['背诵《山行》\n作业拍照发群里', '语文 | recite | 山行'],
  ['今天的作业来啦👇\n小明的零花钱\n请大家看一下', '- | paper | 小明的零花钱'],
  ['各位同学看过来👇\n有家长问今天的作业，我再发一遍\n练习册第5页', '- | paper | 练习册第5页'],
  ['国庆假期作业\n手抄报：我爱祖国\n阅读课外书\n家长签字', '- | other | 手抄报：我爱祖国'],
  ['表扬作业全对的同学：李明、王芳\n请看今天的作业\n练习册第5页', '- | paper | 练习册第5页'],
  ['背诵春望\n国破山河在，城春草木深。感时花溅泪，恨别鸟惊心。', '语文 | recite | 春望'],
  ['凉州词\n葡萄美酒夜光杯，欲饮琵琶马上催。\n醉卧沙场君莫笑，古来征战几人回？', '语文 | recite | 凉州词'],
  [
    '凉州词（其一）\n（唐）王翰\n葡萄美酒夜光杯,欲饮琵琶马上催.\n醉卧沙场君莫笑,古来征战几人回?',
    '语文 | recite | 凉州词（其一）',
  ],
  ['赠汪伦 李白乘舟将欲行，忽闻岸上踏歌声。桃花潭水深千尺，不及汪伦送我情。', '语文 | recite | 赠汪伦'],
  [
    '自我介绍\n大家好！我叫王一诺，今年七岁。我喜欢画画、读书和写字，还喜欢上数学课。',
    '语文 | recite | 自我介绍',
  ],
  ['科学观察\n每天给绿豆浇水，看看它有什么变化。', '科学 | other | 科学观察'],
  [
    '语文作业：背诵下面的古诗。\n江雪\n唐·柳宗元\n千山鸟飞绝，万径人踪灭。\n孤舟蓑笠翁，独钓寒江雪。\n明天检查。',
    '语文 | recite | 江雪',
  ],
  [
    '把国旗下讲话稿背熟！\n老师们、同学们：\n今天我讲话的题目是《按时交作业》。\n我喜欢数学，作业按时交，书写整齐。',
    '语文 | recite | 国旗下讲话稿',
  ],
  [
    '背熟主持稿，周五彩排\n老师们、同学们：\n大家好！\n下面请三班同学朗诵《春晓》。',
    '语文 | recite | 主持稿',
  ],
  ['（转发老师的话）\n科学练习册第二单元。明天下午放学早，请准时接孩子', '科学 | paper | 科学练习册第二单元'],
  ['背熟7的乘法口诀，明天抽查\n一七得七\n二七十四 三七二十一\n四七二十八', '数学 | recite | 7的乘法口诀'],
  ['熟读并背诵第二段', '语文 | recite | 熟读并背诵第二段'],
  ['背回乡偶书', '语文 | recite | 回乡偶书'],
  ['语文作业，明天检查。', '语文 | paper | 语文作业'],
  ['登鹳雀楼\n王之涣\n白日依山尽\n黄河入海流\n欲穷千里目\n更上一层楼', '语文 | recite | 登鹳雀楼'],
  ['背影读后感', '语文 | essay | 背影读后感'],
  ['预习《蝙蝠和雷达》', '语文 | preview | 蝙蝠和雷达'],
  ['读《西游记》第5回', '语文 | reading | 读《西游记》第5回'],
  ['《西游记》第3-5回', '语文 | reading | 《西游记》第3-5回'],
  ['课外书30分钟', '语文 | reading | 课外书30分钟'],
  ['My favourite season 作文', '英语 | essay | My favourite season 作文'],
  ['英语单词抄写，数学课本第3页', '英语 | copy | 英语单词抄写'],
  ['英语：抄写 Unit 3 单词，每个三遍', '英语 | copy | 抄写 Unit 3 单词'],
  ['配平化学方程式10个', '化学 | paper | 配平化学方程式10个'],
  ['观察蚕宝宝并记录', '科学 | other | 观察蚕宝宝并记录'],
  ['跳绳200个', '体育 | other | 跳绳200个'],
  ['小明有12个苹果，送给小红3个，还剩几个？', '数学 | paper | 小明有12个苹果'],
  [
    '各位家长：\n大家好！孩子们已学完第二单元，请完成以下练习：练习册第15页，计算题',
    '数学 | paper | 练习册第15页',
  ],
  ['@所有人 今日语文作业\n1. 抄写第7课生字\n2. 背诵课文第二段', '语文 | copy | 抄写第7课生字'],
  ['张老师(语文) 2024/10/11 17:05:22\n背诵《示儿》《题临安邸》，明早检查', '语文 | recite | 示儿'],
  ['王老师：今天的数学作业是第二单元卷，周五之前交，请家长签字。', '数学 | paper | 第二单元卷'],
  ['【数学作业】10月12日 星期六\n① 课堂作业本第15页', '数学 | paper | 课堂作业本第15页'],
  ['[玫瑰]家长好[玫瑰]今日数学：口算天天练第18页[抱拳]', '数学 | paper | 口算天天练第18页'],
  ['数学：练习册P10；语文：抄写生字', '数学 | paper | 练习册P10'],
  ['今天数学没有作业，语文：练字一张', '语文 | copy | 练字一张'],
  ['家长您好！近期流感高发。今日作业：习字册一页', '语文 | copy | 习字册一页'],
  ['周末作业（10.18-10.20）：\n【英语】\n1. 完成试卷第2套', '英语 | paper | 试卷第2套'],
  ['预习《分数的初步认识》', '数学 | preview | 分数的初步认识'],
  ['今天没有书面作业，阅读30分钟', '语文 | reading | 阅读30分钟'],
  ['各位家长晚上好！', '- | paper | 各位家长晚上好！'],
  ['#今日作业#\n《数学》配套练习第45页', '数学 | paper | 《数学》配套练习第45页'],
  ['张三妈妈：今天数学作业是什么？\n李四妈妈：练习册第32页', '数学 | paper | 练习册第32页'],
  ['语文：没有作业\n英语：背诵Unit 2对话', '英语 | recite | Unit 2对话'],
  ['吹葫芦丝', '音乐 | other | 吹葫芦丝'],
  ['数学老师请假，今天没有数学作业，请完成语文练习册第11课。', '语文 | paper | 语文练习册第11课'],
  ['11月25日 周一\n语文：无\n数学：计算题20道', '数学 | paper | 计算题20道'],
  ['一、数学\n《计算能手》第14页', '数学 | paper | 《计算能手》第14页'],
  ['《典中点》P55', '- | paper | 《典中点》P55'],
  // What a message tells beside the task isn't the task, and a card needs no room for the words around it.
  [
    '宝爸宝妈们好～今天数学学了10以内的加减法，作业本第9页写完，记得让孩子检查一遍哦😊',
    '数学 | paper | 作业本第9页',
  ],
  ['接龙：口算打卡第15天\n1. 王小明 已完成\n2. 张雨萱', '数学 | paper | 口算打卡第15天'],
  ['七（5）班数学作业\nA组：一元一次方程应用题1-8\nB组：1-5', '数学 | paper | 一元一次方程应用题1-8'],
  ['语：课课练第17课\n数：课课练P50', '语文 | paper | 课课练第17课'],
  ['复习第一单元，明天考语文', '语文 | other | 复习第一单元'],
  ['生物：完成《生物学练习册》第三章第一节', '生物 | paper | 《生物学练习册》第三章第一节'],
  ['请孩子制作一张“我爱读书”手抄报', '语文 | other | 制作一张“我爱读书”手抄报'],
  ['明天之前把木兰诗背下来', '语文 | recite | 木兰诗'],
  ['我的日记\n今天我养的蚕吐丝了，我高兴得跳了起来。它的丝又细又长。', '语文 | recite | 我的日记'],
  ['观潮\n钱塘江大潮，自古以来被称为天下奇观。', '语文 | recite | 观潮'],
  ['请同学们带好圆规、直尺，数学作业：剪一个圆形纸片。', '数学 | other | 剪一个圆形纸片'],
  ['期末复习第三天\n语文：复习卷（三）', '语文 | paper | 复习卷（三）'],
  ['英语作业：1）报纸第3版；2）背单词', '英语 | paper | 报纸第3版'],
  ['英语今天就一项：U5单词抄4遍带中文', '英语 | copy | U5单词抄4遍带中文'],
  ['孩子忘记抄作业了，今天数学是哪一页？\n数学练习册第22页', '数学 | paper | 数学练习册第22页'],
  ['读书月开始啦！请每天陪孩子阅读20分钟', '语文 | reading | 陪孩子阅读20分钟'],
  ['口诀请每天抽背。今天的作业：乘法练习卷', '数学 | paper | 乘法练习卷'],
  ['五年级语文：背古诗三首，完成《练习与测试》第21课', '语文 | recite | 古诗三首'],
  ['今天学了《四季》，请孩子背给您听', '语文 | recite | 四季'],
  ['妈妈 今天数学就订正一张卷子 语文抄词语', '数学 | paper | 订正一张卷子'],
  ['轩轩妈：数学练习册56，57页\n我：谢谢', '数学 | paper | 数学练习册56，57页'],
  ['Unit 1 Section A 3a-3c 课后练习，P6', '英语 | paper | Unit 1 Section A 3a-3c 课后练习'],
  ['宝贝们明天带一把直尺，今天数学作业练习册第12页', '数学 | paper | 练习册第12页'],
  ['画一张世界地图', '地理 | other | 画一张世界地图'],
  ['明天请带水彩笔。\n语文作业无，数学作业：①家长签字②口算两页', '数学 | paper | 口算两页'],
  ['家长朋友们好，背诵第五课', '语文 | recite | 背诵第五课'],
  ['昨天的听写有进步，背牛顿三定律', '物理 | recite | 牛顿三定律'],
  ['背诵第五课\n早点休息', '语文 | recite | 背诵第五课'],
  ['今天孩子们读书声音特别响亮！口算一页', '数学 | paper | 口算一页'],
  // What is to be brought or worn is homework only where nothing else is to be done.
  ['明天美术课请带好剪刀和彩纸。背诵《观潮》第三段', '语文 | recite | 观潮'],
  ['美术：带水彩笔；语文：抄写生字', '语文 | copy | 抄写生字'],
  ['练习册第5页。明天体育课穿运动鞋', '- | paper | 练习册第5页'],
  ['手抄报明天带来，背第5课', '语文 | other | 手抄报'],
  ['带括号的混合运算10道，订正卷子', '数学 | paper | 带括号的混合运算10道'],
  // A picture may stand for the number of a task.
  ['📖朗读课文第5课📝口算两页', '语文 | reading | 朗读课文第5课'],
  // No word of a task is taken for one that stands before it or behind it.
  ['练习册第12~15页', '- | paper | 练习册第12~15页'],
  ['同步练习第7课～第9课，明天交', '- | paper | 同步练习第7课～第9课'],
  ['寒假作业P20', '- | paper | 寒假作业P20'],
  ['周末作业\n数学：周末小练7', '数学 | paper | 周末小练7'],
  ['暑假生活P12-15', '- | paper | 暑假生活P12-15'],
  ['1.4.2有理数的除法', '数学 | paper | 1.4.2有理数的除法'],
  ['2026.12.28 数学作业：1.4.2有理数的除法', '数学 | paper | 1.4.2有理数的除法'],
  ['试卷（第二单元）', '- | paper | 试卷（第二单元）'],
  ['把词语抄写两遍并听写', '语文 | copy | 把词语抄写两遍并听写'],
  ['把练习册第九页写完', '- | paper | 练习册第九页'],
  ['回家后完成口算第5页', '数学 | paper | 口算第5页'],
  ['重要句子抄写三遍', '语文 | copy | 重要句子抄写三遍'],
  ['今天的任务：任务单第3页', '- | paper | 任务单第3页'],
  ['前滚翻10次', '体育 | other | 前滚翻10次'],
  ['读《快乐读书吧》', '语文 | reading | 快乐读书吧'],
  ['1、数学课时练第45页证明题 2、物理实验报告', '数学 | paper | 数学课时练第45页证明题'],
  ['（1）练习册第18页（2）口算一面', '- | paper | 练习册第18页'],
  ['语文作业（1）抄写第7课生字（2）背诵课文', '语文 | copy | 抄写第7课生字'],
  // Without it all papers before the exams would have one name.
  ['数学期末复习卷（三），明天讲评', '数学 | paper | 数学期末复习卷（三）'],
  ['周练（四）订正', '- | paper | 周练（四）订正'],
  ['1、期末卷（六）2、背古诗', '- | paper | 期末卷（六）'],
  ['三（1）班数学：期末卷（四）', '数学 | paper | 期末卷（四）'],
  ['每周练琴', '音乐 | other | 每周练琴'],
  ['练习册第30页 数学', '数学 | paper | 练习册第30页 数学'],
  ['练习册第8页 语文抄词语', '- | paper | 练习册第8页'],
  ['2、5、3的倍数特征', '数学 | paper | 2、5、3的倍数特征'],
  ['今天的作业：-3的相反数等10题', '数学 | paper | -3的相反数等10题'],
  ['六年级数学期中试卷', '数学 | paper | 六年级数学期中试卷'],
  ['练习八第1、2、3题', '数学 | paper | 练习八第1、2、3题'],
  ['把乘法口诀背熟', '数学 | recite | 乘法口诀'],
  ['把古诗背熟再抄一遍', '语文 | recite | 把古诗背熟再抄一遍'],
  ['背一背\n《静夜思》', '语文 | recite | 静夜思'],
  ['守株待兔\n《韩非子·五蠹》\n宋人有耕者。田中有株。', '语文 | recite | 守株待兔'],
  ['背乘法口诀\n一一得一\n一二得二 二二得四', '数学 | recite | 乘法口诀'],
  ['背诵《江雪》\n作者：柳宗元\n千山鸟飞绝，万径人踪灭。', '语文 | recite | 江雪'],
  ['背诵第6课《秋天》\n天那么高，那么蓝。\n蓝天上飘着几朵白云。', '语文 | recite | 秋天'],
  ['背诵第9课《古诗三首》\n山行\n杜牧\n远上寒山石径斜，白云生处有人家。', '语文 | recite | 山行'],
  ['第45页\n竹石\n郑燮\n咬定青山不放松，立根原在破岩中。', '语文 | recite | 竹石'],
  ['第45页\n小明有15个苹果，吃了3个，还剩几个？', '- | paper | 第45页'],
  // Somebody reads or prepares the text below the order.
  ['朗读课文三遍\n荷叶圆圆的，绿绿的。小水珠说：“荷叶是我的摇篮。”', '语文 | reading | 朗读课文三遍'],
  ['朗读课文\nMy Day\nI get up at seven. I go to school.\n明天抽查', '英语 | reading | 朗读课文'],
  ['预习古诗\n静夜思\n床前明月光，疑是地上霜。\n举头望明月，低头思故乡。', '语文 | preview | 预习古诗'],
  [
    '忆读书\n冰心\n我永远感到读书是我生命中最大的快乐，从读书中我还得到了做人处世的道理。',
    '语文 | recite | 忆读书',
  ],
  ['背公式\n圆的周长=2πr\n圆的面积=πr²', '数学 | recite | 公式'],
  ['作文：难忘的一件事\n要求：不少于400字，写出真情实感。', '语文 | essay | 作文：难忘的一件事'],
  ['作文：我学会了游泳', '语文 | essay | 作文：我学会了游泳'],
  ['练笔：我的体育老师', '语文 | essay | 练笔：我的体育老师'],
  ['语文阅读30分钟', '语文 | reading | 语文阅读30分钟'],
  ['完形填空和阅读各两篇', '英语 | paper | 完形填空和阅读各两篇'],
  ['语文前置学习单', '语文 | paper | 语文前置学习单'],
  ['前言背诵', '语文 | recite | 前言背诵'],
  // Questions about a text are answered on paper.
  ['课外阅读第41页，回答问题', '语文 | paper | 课外阅读第41页'],
  // A text that is written out is there to be learnt.
  ['第13课 桂花雨\n小时候，我最喜欢桂花。桂花树笨笨的。', '语文 | recite | 桂花雨'],
  ['爱莲说\n周敦颐\n水陆草木之花，可爱者甚蕃。', '语文 | recite | 爱莲说'],
  ['各位家长\n李老师\n明天带水彩笔，谢谢。', '美术 | other | 带水彩笔'],
  ['白日依山尽，黄河入海流。欲穷千里目，更上一层楼。', '语文 | recite | 白日依山尽…'],
  ['My Day\nI get up at seven. I go to school.', '英语 | recite | My Day'],
  ['Homework\nRead Unit 3. Finish the workbook.', '英语 | reading | Read Unit 3'],
])('%j is registered as %s', async (text, expected) => {
  const form = new Registration('', 'ai')
  form.setContent(text)
  expect(await registered(form)).toBe(expected)
})

/** Registered by a family that has these subjects and types as well. */
async function registeredIn(settings: Partial<AppSettings>, text: string): Promise<string> {
  applySettings(settings as AppSettings)
  const form = new Registration('', 'ai')
  form.setContent(text)
  const found = await registered(form)
  applySettings({} as AppSettings)
  return found
}

test.each([
  ['奥数练习第三讲', '奥数 | paper | 奥数练习第三讲'],
  ['奥数：练习第三讲', '奥数 | paper | 练习第三讲'],
  ['今天新概念英语作业是抄写第8课单词', '新概念英语 | copy | 抄写第8课单词'],
  ['《新概念英语》第18课练习', '新概念英语 | paper | 《新概念英语》第18课练习'],
  ['数学思维第5讲练习', '数学思维 | paper | 数学思维第5讲练习'],
  ['书法：临摹两张', '书法 | copy | 临摹两张'],
  ['英语单词抄写', '英语 | copy | 英语单词抄写'],
  ['数学口算一页', '数学 | paper | 数学口算一页'],
  ['阅读：第三课短文两篇', '阅读 | reading | 第三课短文两篇'],
  ['英语阅读理解两篇', '英语 | paper | 英语阅读理解两篇'],
  ['英语：听力第3套', '英语 | paper | 听力第3套'],
  ['新概念英语：阅读第3篇', '新概念英语 | reading | 阅读第3篇'],
])('%j is registered in the subjects of the family as %s', async (text, expected) => {
  const subjects = [...DEFAULT_SUBJECTS, '奥数', '新概念英语', '数学思维', '书法', '阅读', '听力']
  expect(await registeredIn({ subjects }, text)).toBe(expected)
})

const TYPES = effectiveAssignTypes([])

it('keeps a recitation one where the family has no such type', async () => {
  const assignTypes = TYPES.filter(({ id }) => id !== 'recite')
  expect(await registeredIn({ assignTypes }, '背诵《春晓》')).toBe('语文 | recite | 春晓')
})

test.each([
  ['复习第五课', 'preview'],
  ['语文听写', 'copy_2'],
  ['英语听写', 'copy_3'],
  ['做一张周测', 'paper_2'],
  ['默写词语，明天预习', 'copy'],
  ['把单词抄四遍，明天听写', 'copy'],
  ['语文作业：背《秋思》', 'recite'],
  ['语文作业本第5页', 'paper'],
  ['阅读理解两篇', 'paper'],
])('%j is of the type %s where types have names of their own', async (text, type) => {
  const renamed: Record<string, string> = { preview: '复习', other: '作业' }
  const assignTypes = [
    ...TYPES.map((entry) => ({ ...entry, label: renamed[entry.id] ?? entry.label })),
    { id: 'copy_2', label: '🎧听写', code: 'copy' },
    { id: 'copy_3', label: '英语 听写', code: 'copy' },
    { id: 'paper_2', label: '单元卷/周测', code: 'paper' },
  ]
  expect((await registeredIn({ assignTypes }, text)).split(' | ')[1]).toBe(type)
})

it('names a recitation of a type that the family added by its text', async () => {
  const form = new Registration('recite_2', 'ai')
  form.setContent('静夜思\n床前明月光，\n疑是地上霜。')
  expect(await registered(form)).toBe('语文 | recite_2 | 静夜思')
})

test.each([
  ['背诵：\n悯农\n唐 李绅\n锄禾日当午，汗滴禾下土。', '语文 | recite | 悯农'],
  ['沁园春·长沙\n毛泽东\n独立寒秋，湘江北去，', '语文 | recite | 沁园春·长沙'],
  ['历史的天空\n曹操煮酒论英雄，', '语文 | recite | 历史的天空'],
  ['1×1=1\n1×2=2 2×2=4', '数学 | recite | 1×1=1'],
])('the text %j to be learnt is registered as %s', async (text, expected) => {
  const form = new Registration('recite', 'ai')
  form.setContent(text)
  expect(await registered(form)).toBe(expected)
})

/** Each line has a message, its subjects and types where several will do, and what its title must hold. */
it('reads nearly all that classes and children write as it is meant', async () => {
  const rows = messages
    .trim()
    .split('\n')
    .map((row) => row.split(' | '))
  const wrong: string[] = []
  for (const [text = '', subjects = '', types = '', title = ''] of rows) {
    const form = new Registration('', 'ai')
    form.setContent(text.replaceAll('\\n', '\n'))
    const found = await registered(form)
    const [subject, type, named] = found.split(' | ') as [string, string, string]
    const isAmong = (name: string, names: string) => ['*', name].some((one) => names.split('/').includes(one))
    const isRight = isAmong(subject, subjects) && isAmong(type, types)
    if (!isRight || !new RegExp(title, 'i').test(named)) wrong.push(`${text} → ${found}`)
  }
  expect(wrong.length / rows.length, wrong.join('\n')).toBeLessThan(0.04)
})

const SILENT_NIGHT = '静夜思\n李白\n床前明月光，疑是地上霜。'
test.each([
  [[['背静夜思', SILENT_NIGHT]], '语文 | recite | 静夜思'],
  [
    [
      ['背静夜思', SILENT_NIGHT],
      ['只要第一句', '床前明月光，疑是地上霜。'],
    ],
    '语文 | recite | 床前明月光',
  ],
  [
    [
      ['数学第三讲练习', '第3讲练习'],
      ['改成第四讲', '第4讲练习'],
    ],
    '数学 | paper | 第4讲练习',
  ],
  [[['背一下圆的面积公式', '圆的面积\nS=πr²']], '数学 | recite | 圆的面积'],
  [[['今天数学作业是练习册第二十五页', '练习册第25页']], '数学 | paper | 练习册第25页'],
  [
    [
      ['今天数学作业是练习册第二十五页', '练习册第25页'],
      ['还要家长签字', '练习册第25页\n家长签字'],
    ],
    '数学 | paper | 练习册第25页',
  ],
  [
    [
      ['今天数学作业是练习册第二十五页', '练习册第25页'],
      ['不对，换成背静夜思', SILENT_NIGHT],
    ],
    '语文 | recite | 静夜思',
  ],
  [
    [
      ['语文练习册第八页', '练习册第8页'],
      ['不对，是数学练习册', '练习册第8页'],
    ],
    '数学 | paper | 练习册第8页',
  ],
  // The name of what is learnt may hold words of other work.
  [[['我要背五四运动的意义', '五四运动的意义\n1. 彻底地反帝反封建']], '历史 | recite | 五四运动的意义'],
  [[['我要背五四运动的意义', '五四运动的意义']], '历史 | recite | 五四运动的意义'],
  [
    [
      ['我要背五四运动的意义', '五四运动的意义'],
      ['换成辛亥革命的意义', '辛亥革命的意义'],
    ],
    '历史 | recite | 辛亥革命的意义',
  ],
  [
    [
      ['我要背辛亥革命的意义', '辛亥革命的意义\n1. 结束了君主专制'],
      ['不对，是洋务运动的影响', '洋务运动的影响\n1. 引进了近代技术'],
    ],
    '历史 | recite | 洋务运动的影响',
  ],
  [[['背词语', '秋天 凉爽 落叶']], '语文 | recite | 秋天 凉爽 落叶'],
  [
    [
      ['背词语', '秋天 凉爽 落叶'],
      ['不对，是抄词语', '秋天 凉爽 落叶'],
    ],
    '语文 | copy | 秋天 凉爽 落叶',
  ],
  [[['老师让背课文，我先写练习册第五页', '练习册第5页']], '- | paper | 练习册第5页'],
  [[['先背课文再做口算', '口算']], '数学 | paper | 口算'],
  [
    [
      ['背词语', '秋天 凉爽 落叶'],
      ['不是背，是抄写语文词语', '秋天 凉爽 落叶'],
    ],
    '语文 | copy | 秋天 凉爽 落叶',
  ],
  [
    [
      ['数学练习册第八页', '练习册第8页'],
      ['不是数学，是语文', '练习册第8页'],
    ],
    '语文 | paper | 练习册第8页',
  ],
  // Of several homeworks one is written, whichever subject was named beside it.
  [[['语文抄第六课的词语，还有数学口算一页', '抄写第6课词语']], '语文 | copy | 抄写第6课词语'],
  [
    [
      ['物理练习册第八页', '练习册第8页'],
      ['还有语文背古诗', '练习册第8页'],
    ],
    '物理 | paper | 练习册第8页',
  ],
])('%j is registered as %s', async (said, expected) => {
  const form = new Registration('', 'ai')
  for (const [sentence, text] of said as [string, string][]) {
    fakeBridge({ reciteAiEdit: () => Promise.resolve({ text, reply: '' }) })
    await form.editing.instruct(sentence, () => {})
  }
  expect(await registered(form)).toBe(expected)
})

it('forgets the subject and type that were said when another homework is typed', async () => {
  const form = new Registration('', 'ai')
  fakeBridge({ reciteAiEdit: () => Promise.resolve({ text: '练习册第25页', reply: '' }) })
  await form.editing.instruct('数学练习册第25页', () => {})
  form.setContent('抄写生字')
  expect(await registered(form)).toBe('语文 | copy | 抄写生字')
})

it('shows the names before they are registered, and keeps the subject that was chosen', async () => {
  const form = new Registration('recite', 'ai')
  form.setContent('My Day\nI get up at seven.')
  form.nameWritten()
  expect(form.state.getState()).toMatchObject({ subject: '英语', title: 'My Day' })
  form.set('subject', '语文')
  expect(await registered(form)).toBe('语文 | recite | My Day')
})
