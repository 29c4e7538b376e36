const NUMERALS = '零一二三四五六七八九'
const digitsOf = (numerals: string) =>
  numerals.replace(/./g, (numeral) =>
    String(NUMERALS.indexOf(numeral.replace('〇', '零').replace('两', '二'))),
  )

/** "一百二十" is "120". What is no number stays. */
function numberOf(numerals: string): string {
  const found = /^(?:(.)百)?零?(?:(.?)(十))?(.?)$/.exec(numerals)
  if (!found) return numerals
  const [, hundreds = '', tens = '', isTens, ones = ''] = found
  return String(
    Number(digitsOf(hundreds)) * 100 +
      (isTens ? Number(digitsOf(tens) || 1) * 10 : 0) +
      Number(digitsOf(ones)),
  )
}

const NUMBER = '[一二两三四五六七八九十百零]{1,6}'
const COUNTED = new RegExp(
  `(?<![有早晚快慢多周])${NUMBER}(?=个?半?(?:[天点月日号]|小时|分钟)|(?:周|年|个月)[之以]?[前后])`,
  'g',
)
const DATED = new RegExp(
  `(?<=\\d月(?:农历)?)${NUMBER}|(?<=\\d点)(?:零[一二三四五六七八九]|[二三四五]?十[一二三四五六七八九]?)`,
  'g',
)

/** One way of writing for what people say in several: "今晚八点半" is "今天晚上8点半". */
export const plain = (text: string) =>
  text
    .replace(/([今明昨])([早晚])上?/g, '$1天$2上')
    .replace(/星期|礼拜/g, '周')
    .replace(/廿/g, '二十')
    .replace(/[零〇一二三四五六七八九]{4}(?=年)/g, digitsOf)
    .replace(/(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})日?/g, '$1年$2月$3日')
    .replace(/(?<!农历|阴历)(?=[正冬腊]月)/g, '农历')
    .replace(/正月/g, '1月')
    .replace(/冬月/g, '11月')
    .replace(/腊月/g, '12月')
    .replace(COUNTED, numberOf)
    .replace(/(?<=\d月)初/g, '农历')
    .replace(DATED, numberOf)
    .replace(/(?<=点)[一三]刻/g, (quarters) => (quarters === '一刻' ? '15分' : '45分'))
    .replace(/(\d{1,2})个半小时/g, (_, hours) => `${Number(hours) * 60 + 30}分钟`)
    .replace(/半个?小时/g, '30分钟')
    .replace(/(?:特|(?<!\d)分)别(?=提醒)/g, '')
    .replace(/(?<![\d-])(\d{1,2})[-~～到至](?=\d{1,2}([号日点]))/g, '$1$2到')
    .replace(/(\d{1,3}个?(?:天|小时|分钟))前(?=提醒)/g, '提前$1')
    .replace(/(?<!提)前(?=\d{1,3}个?(?:天|小时|分钟)提醒)/g, '提前')

/** Other ways to say the same of a key day that exists. */
const CORRECTIONS: [RegExp, string][] = [
  // "不是明天是后天", "是后天不是明天"
  [/^不是[^是]+(?=是)/, ''],
  [/^(是.+?)不是.+/, '$1'],
  [/[也再](?=[加改换用])/, ''],
  // "每周一次" names no Monday.
  [/(?<=每个?[天周月年])一次/, ''],
  [/(?:别|不要)忘[了记]?(?=.*提醒)/, '记得'],
  [/叫我(?=起床|\P{L}*$)/u, '提醒我'],
  [/(?<!和)当[天日](?=.*提醒)/, '提前0天'],
  [/(?<!提)前一天(?=.*提醒)/, '提前1天'],
  [/提前一(?:周|个星期)/, '提前7天'],
  [/提前两(?:周|个星期)/, '提前14天'],
  [/^(?:到时候?|到点|准时|每次|给我)(?=.*提醒)/, ''],
  [/去掉(?=短信|电话|闹钟|提醒)|(?<=短信|电话|闹钟|提醒)去掉/, '取消'],
  [/(?<=[点半分])的?闹钟(?=\P{L}*$)/u, '闹钟提醒'],
  // "闹钟不要了"
  [/^(短信|电话|闹钟|提醒)(?:提醒)?(不[要用]|取消|关掉)/, '$2$1'],
  // "加个闹钟", "短信就行"; but "闹钟", "买个闹钟" and "打电话" are notes.
  [
    /^(?!(?:短信|电话|闹钟)\P{L}*$)(?:[再请加只用要设置定一个]|帮我|加上|[改换]成|不[要用]发?|发(?=短信就)|取消|关掉)*(?:短信|电话|闹钟)(?=(?:就[行好]|了|吧|[^\p{L}\p{N}])*$)/u,
    '$&提醒',
  ],
]
export const plainCorrection = (clause: string) =>
  CORRECTIONS.reduce((text, [words, same]) => text.replace(words, same), clause)
