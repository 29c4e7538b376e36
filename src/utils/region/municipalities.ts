/** Cities that are provinces. Their districts are listed like cities: "北京城区", "重庆郊县". */
export const MUNICIPALITIES = ['北京市', '上海市', '天津市', '重庆市']
