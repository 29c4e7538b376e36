/** A story as long as people really write them after a journey. */
export const FIVE_DAYS = `
出发前一天晚上，周岩在群里发了一张手画的地图。山是三角形，河是一条歪线，终点画了一个灯塔，旁边写着：“到这里就可以脱鞋了。”

我们三个人，五天，从梯田走到海边。`
