// Category of the map service, name, address. A star: only its whole name finds it.
const SCHOOLS = `
141202 深圳中学 罗湖区深中街18号
141202 深圳市高级中学 福田区春田路1号
141202 深圳外国语学校 福田区侨香三道6号
141202 *南头中学 南山区深南大道12023号
141202 *育才中学 南山区育才路9号
141202 杭州第二中学 滨江区东信大道76号
141202 杭州学军中学 西湖区文三路188号
141202 成都石室中学 青羊区文庙前街93号
141202 成都树德中学 青羊区宁夏街398号
141202 北京市第四中学 西城区西黄城根北街甲2号
141203 南山实验学校小学部 南山区南头街道常兴路
141203 深圳小学 罗湖区人民南路1039号
141203 蛇口学校小学部 南山区蛇口新街
141203 杭州市学军小学 西湖区文三路求智巷2号
141203 成都市实验小学 青羊区商业后街2号
141203 史家胡同小学 东城区史家胡同59号
141206 深圳市第一职业技术学校 福田区桂花路92号
141206 深圳市博伦职业技术学校 南山区中山园路
141206 杭州市中策职业学校 拱墅区湖州街97号
141206 成都市工程职业技术学校 双流区银河路四段
`

/**
 * Without the trim, the line breaks at both ends would become empty schools. Ids count from 1 by
 * position, so a line put in the middle renumbers those after it.
 */
export const schools = SCHOOLS.trim()
  .split('\n')
  .map((line, index) => {
    // No field may contain a space: a fourth part would be lost.
    const [category = '', name = '', address] = line.split(' ')
    const hasStar = name.startsWith('*')
    return { id: `school-${index + 1}`, category, name: name.replace('*', ''), address, hasStar }
  })
