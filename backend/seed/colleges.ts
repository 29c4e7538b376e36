/*
 * Fills the register of colleges from one text of names split at white space, so that the ids run
 * from college-1 in list order.
 */
import type { State } from '../records/state'

const NAMES = `
北京大学 清华大学 中国人民大学 北京师范大学 复旦大学 上海交通大学 同济大学
浙江大学 南京大学 东南大学 武汉大学 华中科技大学 中山大学 华南理工大学
暨南大学 深圳大学 南方科技大学 深圳职业技术大学 厦门大学 四川大学 电子科技大学
重庆大学 西安交通大学 西北工业大学 山东大学 吉林大学 哈尔滨工业大学 中国科学技术大学
湖南大学
`

export function colleges(state: State): void {
  NAMES.trim()
    .split(/\s+/)
    .forEach((name, index) => state.colleges.add({ id: `college-${index + 1}`, name }))
  // Some registers hold a school without a number.
  state.colleges.add({ id: '', name: '深圳技术大学' })
}
