/** Cities that are provinces. Their districts are listed like cities: "北京城区", "重庆郊县". */
export const MUNICIPALITIES = ['北京市', '上海市', '天津市', '重庆市']

/** Some provinces list what belongs to no city under a name like "省直辖县", as if that were one. */
export const isNoCity = (name: string) => name.includes('直辖')
