import type { SelectedLocation } from '@contract/places'
import { SAFE_BOX_FILE_TEMPLATE_TYPE as TYPE, type SafeBoxTemplateField } from '@contract/vault'

/**
 * The text of a vault item. A free text is stored as typed, a template as the JSON text of a list of labels and
 * values. Older versions stored an object with other names, which is still read. Reading never changes anything.
 */

/** Each field with its label, in the order in which they are stored and shown. */
export const ACCOUNT_TEMPLATE_FIELDS = { account: '账号', password: '密码', website: '网站', remark: '备注' }
export const ADDRESS_TEMPLATE_FIELDS = {
  region: '地区',
  detailAddress: '详细地址',
  name: '姓名',
  phone: '手机号',
}

const INVOICE_TEMPLATE_FIELDS = {
  name: '名称',
  taxId: '税号',
  address: '单位地址',
  bank: '开户银行',
  bankAccount: '开户账号',
}

export const TEMPLATE_FIELDS: Record<number, Record<string, string> | undefined> = {
  [TYPE.PASSWORD]: ACCOUNT_TEMPLATE_FIELDS,
  [TYPE.ADDRESS]: ADDRESS_TEMPLATE_FIELDS,
  [TYPE.INVOICE]: INVOICE_TEMPLATE_FIELDS,
}

const LEGACY_TEMPLATE_FIELD_LABELS: Record<string, string | undefined> = {
  account: '账号',
  username: '账号',
  user_name: '账号',
  password: '密码',
  phone: '电话',
  mobile: '电话',
  email: '邮箱',
  address: '地址',
  name: '姓名',
  company: '公司',
  tax_no: '税号',
  bank_name: '开户行',
  bank_account: '银行账号',
  invoice_title: '发票抬头',
}

/** Plain text in a template gets this label. */
const TEXT_LABEL = '备注'

export type TemplateForm<Field extends string = string> = Record<Field, string>

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function parse(content: string): unknown {
  try {
    return JSON.parse(content)
  } catch {
    return undefined
  }
}

const asText = (value: unknown): string =>
  value === undefined || value === null
    ? ''
    : typeof value === 'object'
      ? JSON.stringify(value)
      : String(value)

/** The stored labels and values as they are, or undefined if the content is no such list. */
function parseTemplateFields(content: string): SafeBoxTemplateField[] | undefined {
  const list = parse(content)
  return Array.isArray(list)
    ? list.filter(isObject).map(({ key, value }) => ({ key: asText(key).trim(), value: asText(value) }))
    : undefined
}

/** Lists and objects become the texts in them. */
function flattenTemplateValue(value: unknown): string {
  if (typeof value !== 'object' || value === null) return asText(value).trim()
  return Object.values(value).map(flattenTemplateValue).filter(Boolean).join(' ')
}

/** What older versions have stored, with its labels. */
function legacyFields(content: string): (SafeBoxTemplateField & { name: string })[] | undefined {
  const fields = parse(content)
  return isObject(fields)
    ? Object.entries(fields).map(([name, value]) => ({
        name,
        key: LEGACY_TEMPLATE_FIELD_LABELS[name] ?? name,
        value: flattenTemplateValue(value),
      }))
    : undefined
}

/** Reads any content into the form of a template. Of two equal labels the last counts. */
export function readTemplateForm<Field extends string>(
  content: string,
  labels: Record<Field, string>,
): TemplateForm<Field> {
  const stored = parseTemplateFields(content)
  const legacy = stored ? undefined : parse(content)
  const valueOf = (field: Field) =>
    stored
      ? (stored.findLast(({ key }) => key === labels[field])?.value ?? '')
      : isObject(legacy)
        ? asText(legacy[field])
        : ''
  const fields = Object.keys(labels) as Field[]
  return Object.fromEntries(fields.map((field) => [field, valueOf(field)])) as TemplateForm<Field>
}

/** What no field of the form shows. It must survive when the form is saved. */
export function unknownTemplateFields(
  content: string,
  labels: Record<string, string>,
): SafeBoxTemplateField[] {
  const known = Object.values(labels)
  const stored = parseTemplateFields(content)
  if (stored) {
    return stored.filter(({ key, value }, index) => {
      const isShown = known.includes(key) && stored.findLastIndex((other) => other.key === key) === index
      return value !== '' && !isShown
    })
  }

  const legacy = legacyFields(content)
  if (legacy) {
    return legacy.flatMap(({ name, key, value }) => (value && !(name in labels) ? { key, value } : []))
  }
  return content.trim() ? [{ key: TEXT_LABEL, value: content }] : []
}

/** Fills in an address from a place on the map. */
export function addressOfPlace(place: SelectedLocation): TemplateForm {
  const { province = '', city = '', district = '', street = '', name = '', address = '' } = place
  if (place.hide_location) return {}
  const region = [province, city, district].filter((part, index, parts) => part !== parts[index - 1])
  const withoutRegion = region.reduce(
    (rest, part) => (rest.startsWith(part) ? rest.slice(part.length) : rest),
    address,
  )
  // `street` is where the phone is.
  const road = withoutRegion || (name ? '' : street)
  return { region: region.join(''), detailAddress: road.endsWith(name) ? road : road + name }
}

/** "广东省-深圳市-南山区" is stored without the dashes. */
export const normalizeRegionText = (region: string): string =>
  region
    .split('-')
    .map((part) => part.trim())
    .join('')

/** `unknown` fields come first, so that the form still reads its own. */
export function serializeTemplateForm<Field extends string>(
  form: TemplateForm<Field>,
  labels: Record<Field, string>,
  unknown: SafeBoxTemplateField[] = [],
): string {
  const fields = Object.entries<string>(labels).map(([field, key]) => {
    const value = form[field as Field]
    return { key, value: field === 'region' ? normalizeRegionText(value) : value }
  })
  return JSON.stringify([...unknown, ...fields])
}

/** The content with some fields changed. What the form doesn't show stays. */
export function changeTemplateFields(content: string, templateType: number, changes: TemplateForm): string {
  const labels = TEMPLATE_FIELDS[templateType]!
  const form = { ...readTemplateForm(content, labels), ...changes }
  return serializeTemplateForm(form, labels, unknownTemplateFields(content, labels))
}

/** The filled fields of a template, or undefined if the content is plain text. */
export function getVaultTemplateEntries(
  content: string,
  templateType: number,
): SafeBoxTemplateField[] | undefined {
  if (templateType === TYPE.DEFAULT) return undefined
  const fields = parseTemplateFields(content) ?? legacyFields(content)
  return fields
    ?.map(({ key, value }) => ({ key, value: value.trim() }))
    .filter(({ key, value }) => key && value)
}

/** The content as lines of text, without empty ones. */
export function formatVaultContentLines(content: string, templateType: number): string[] {
  const fields = getVaultTemplateEntries(content, templateType)
  if (fields) return fields.map(({ key, value }) => `${key}: ${value}`)
  return content.trim() ? [content.trim()] : []
}

/** The content in one line; '' if there is none. */
export function formatVaultContentSummary(content: string, templateType: number): string {
  const fields = getVaultTemplateEntries(content, templateType)
  return fields ? fields.map(({ key, value }) => `${key}:${value}`).join('  ') : content.trim()
}
