/** By the first letter of their name in pinyin. */
const NAMES = {
  A: '鞍山 安庆 安阳',
  B: '北京 保定 包头 宝鸡',
  C: '长沙 成都 重庆 长春',
  D: '大连 东莞 大理',
  F: '福州 佛山',
  G: '广州 贵阳 桂林',
  H: '杭州 合肥 哈尔滨 海口',
  J: '济南 嘉兴',
  K: '昆明',
  L: '兰州 洛阳 丽江',
  N: '南京 宁波 南昌 南宁',
  Q: '青岛 泉州',
  S: '上海 深圳 苏州 沈阳 三亚 绍兴',
  T: '天津 太原',
  W: '武汉 无锡 温州',
  X: '西安 厦门 徐州',
  Y: '扬州 烟台',
  Z: '郑州 珠海 中山',
}

const HOT = ['北京', '上海', '广州', '深圳', '杭州', '长沙', '成都', '武汉', '西安']

const all = Object.entries(NAMES)
  .flatMap(([group, names]) => names.split(' ').map((name) => ({ name, group })))
  .map((city, index) => ({ id: String(index + 1), ...city }))

export default () => ({
  ip_city: { id: '0', name: '深圳市南山区粤海街道' },
  hot_cities: HOT.map((name) => {
    const { id } = all.find((city) => city.name === name)!
    return { id, name }
  }),
  cities: Object.keys(NAMES).map((group) => ({ group, cities: all.filter((city) => city.group === group) })),
})
