/*
 * Runs `scoreReadAloud` on pairs of a text and what a recogniser heard, and compares only `pass`,
 * which needs a share above 0.6. The texts are word lists, sums, verse, dialogue and prose, since
 * `readings` lets a word list pass in either language but wants other texts whole.
 */
import { expect, test } from 'vitest'
import { scoreReadAloud } from './readAloud'

/**
 * Half the list fails in every reading: 8 of 15 by weight together, 4 of 8 in English, 4 of 7 in
 * Chinese.
 */
const FRUIT = 'apple /ˈæpl/ 苹果\nbanana [bəˈnɑːnə] 香蕉\npear n. 梨\ngrape 葡萄'
const SCHOOL = '学校 school\n老师 teacher\n朋友 friend\n教室 classroom'
const TABLE = '1×2=2 2×2=4\n1×3=3 2×3=6 3×3=9'
const PINYIN =
  'quán yǎn wú shēng xī xì liú\n泉眼无声惜细流，\nshù yīn zhào shuǐ ài qíng róu\n树阴照水爱晴柔。'
/**
 * A misheard word still earns part of its weight: tinkle shares 6 of 7 letters with twinkle.
 */
const STAR =
  'Twinkle, twinkle, little star,\nHow I wonder what you are!\nUp above the world so high,\nLike a diamond in the sky.'
const YEARS = '1840年 鸦片战争爆发\n1911年 辛亥革命\n1919年 五四运动'
/**
 * 三千 and 3000 meet in the 3, and the spare zeros cost nothing; only 是 is missed, so 12 of 13
 * match.
 */
const WATERFALL = '飞流直下三千尺，疑是银河落九天。'
const CARDS = '| 单词 | 意思 |\n| --- | --- |\n| pen | 钢笔 |\n| ruler | 尺子 |'
/**
 * Its six numerals could match at most 6 of the table's 15 figures.
 */
const CHATTER = '今天星期二我三点到家吃了四个饺子二十分钟后开始写作业得了一百分妈妈说明天要交二十块钱买本子'

test.each([
  [FRUIT, 'apple苹果 banana香蕉 pear梨 grape葡萄', true],
  [FRUIT, 'apple banana pear grape', true],
  [FRUIT, '苹果香蕉梨葡萄', true],
  [FRUIT, 'apple 苹果 banana 香蕉', false],
  [SCHOOL, 'school teacher friend classroom', true],
  [SCHOOL, 'school teacher', false],
  [TABLE, '一二得二 二二得四 一三得三 二三得六 三三得九', true],
  [TABLE, '一乘二等于二，二乘二等于四，一乘三等于三，二乘三等于六，三乘三等于九', true],
  [TABLE, CHATTER, false],
  [PINYIN, '泉眼无声惜细流 树荫照水爱晴柔', true],
  [PINYIN, '泉眼无声惜细流', false],
  [YEARS, '一八四零年鸦片战争爆发一九一一年辛亥革命一九一九年五四运动', true],
  [YEARS, '1840年鸦片战争爆发', false],
  [WATERFALL, '飞流直下3000尺疑似银河落9天', true],
  [
    STAR,
    'tinkle tinkle little star how I want to what you are up a bus the world so hi like a diamond in this guy',
    true,
  ],
  // Most letters of a long English text stand in any other one, but not its words.
  [
    STAR,
    'My father is a doctor. He works in a hospital. My mother is a teacher, and she is very kind.',
    false,
  ],
  [STAR, 'twinkle twinkle little star how I twinkle twinkle little star how I twinkle twinkle', false],
  [
    'Miss White: Hello, class.\nMike: Hello, Miss White.\nMiss White: Sit down.',
    'hello class hello miss white sit down',
    true,
  ],
  ['Pen: 钢笔\nRuler: 尺子', 'pen ruler', true],
  // A sentence that begins with an English name is no word list.
  ['DNA 是细胞里主要的遗传物质。', 'DNA', false],
  ['我爱读书\n每天早上读一读，\n每天晚上写一写，\n书是我的好朋友。', '书是我的好朋友', false],
  ['作业\n小明每天写作业。\n他写完作业，再看书。', '作业', false],
  ['read\nwrite\nlisten\nspell\ntest', 'read write', false],
  ['老师 同学 作业 考试\n复习 检查 语文 书写', '老师同学作业考试', false],
  [CARDS, 'pen ruler', true],
])('%j recited as %j passes: %s', (text, spoken, pass) =>
  expect(scoreReadAloud(text, spoken).pass).toBe(pass),
)
