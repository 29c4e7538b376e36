import type { City } from '../../contract/places'

// By the first letter of their names in pinyin.
const CITIES = `
B 北京 保定
C 成都 重庆 长沙 长春 常州
D 大连 东莞 大理
F 福州 佛山
G 广州 贵阳 桂林
H 杭州 合肥 哈尔滨 海口 惠州 呼和浩特
J 济南 嘉兴 景德镇
K 昆明
L 兰州 洛阳 丽江 拉萨
M 绵阳
N 南京 宁波 南昌 南宁 南通
Q 青岛 泉州
S 上海 深圳 苏州 沈阳 石家庄 绍兴 三亚
T 天津 太原
W 武汉 无锡 温州 乌鲁木齐
X 西安 厦门 徐州 西宁
Y 烟台 扬州 银川
Z 郑州 珠海 中山
`

export const cityGroups = CITIES.trim()
  .split('\n')
  .map((line) => {
    const [group = '', ...names] = line.split(' ')
    return { group, cities: names.map((name): City => ({ id: `city-${name}`, name, group })) }
  })

const HOT = ['深圳', '杭州', '成都', '北京', '上海', '广州', '南京', '武汉', '西安']

export const hotCities = cityGroups
  .flatMap(({ cities }) => cities)
  .filter(({ name }) => HOT.includes(name!))
  .sort((one, other) => HOT.indexOf(one.name!) - HOT.indexOf(other.name!))
