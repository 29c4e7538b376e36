/*
 * Draws a small SVG card for each vault template on request. The digit in the path picks a sheet
 * from a fixed table, draw lays out the card and its title, and field adds one row per entry.
 * Nothing is read from disk or stored.
 */
import { SAFE_BOX_FILE_TEMPLATE_TYPE } from '../../../contract/vault'
import type { Site } from '../site'

interface Sheet {
  title: string
  colour: string
  /** What the template asks for; without names it is lines to write on. */
  fields: string[]
}

/**
 * These types are the keys that the digit in the route is looked up by, so the table and the
 * route's range must change together.
 */
const { DEFAULT, PASSWORD, ADDRESS, INVOICE } = SAFE_BOX_FILE_TEMPLATE_TYPE
const sheets: Record<number, Sheet> = {
  [DEFAULT]: { title: '随手记', colour: '#19d1ac', fields: ['', '', '', '', ''] },
  [PASSWORD]: { title: '账号密码', colour: '#4d8df6', fields: ['账号', '密码', '网站', '备注'] },
  [ADDRESS]: { title: '收货地址', colour: '#ff9a4d', fields: ['地区', '详细地址', '姓名', '手机号'] },
  [INVOICE]: { title: '发票抬头', colour: '#9b7bf0', fields: ['名称', '税号', '单位地址', '开户银行'] },
}

/**
 * The rows share 176 units from y = 96: four fields stand 44 apart, at 96, 140, 184 and 228. Texts
 * go in unescaped, so they must hold no markup characters.
 */
const draw = ({ title, colour, fields }: Sheet) => `
<svg xmlns="http://www.w3.org/2000/svg" width="240" height="300" font-family="PingFang SC, Noto Sans SC, Noto Sans CJK SC, sans-serif">
  <rect width="240" height="300" rx="20" fill="${colour}" fill-opacity=".12"/>
  <rect x="20" y="72" width="200" height="208" rx="14" fill="#fff"/>
  <rect x="20" y="30" width="6" height="24" rx="3" fill="${colour}"/>
  <text x="36" y="51" font-size="24" font-weight="600" fill="#1f1f1f">${title}</text>
  ${fields.map((name, index) => field(name, 96 + (index * 176) / fields.length, colour)).join('')}
</svg>`

/**
 * A nameless row is a plain bar. Of five, the last lies at 96 + 4 × 35.2 = 236.8, beyond 220, and
 * is drawn shorter, like the end of a paragraph.
 */
const field = (name: string, y: number, colour: string) =>
  name
    ? `<text x="36" y="${y + 14}" font-size="16" fill="#8a9693">${name}</text>
       <rect x="120" y="${y + 3}" width="84" height="10" rx="5" fill="${colour}" fill-opacity=".25"/>`
    : `<rect x="36" y="${y}" width="${y > 220 ? 96 : 168}" height="10" rx="5" fill="${colour}" fill-opacity=".25"/>`

/** The pictures by which the vault's templates are chosen. */
export const vaultTemplates: Site = (app) => {
  app.get('/vault-templates/:name{[0-3]\\.svg}', (context) => {
    // parseInt stops at the dot, so "2.svg" gives 2; Number would give NaN.
    const type = parseInt(context.req.param('name'))
    return context.body(draw(sheets[type]!), 200, { 'content-type': 'image/svg+xml' })
  })
}
