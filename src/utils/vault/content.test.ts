import { SAFE_BOX_FILE_TEMPLATE_TYPE as TYPE } from '@contract/vault'
import { expect, test } from 'vitest'
import {
  ACCOUNT_TEMPLATE_FIELDS as ACCOUNT,
  ADDRESS_TEMPLATE_FIELDS as ADDRESS,
  formatVaultContentLines,
  readTemplateForm,
  serializeTemplateForm,
  unknownTemplateFields,
} from './content'

const emptyAccount = { account: '', password: '', website: '', remark: '' }

test('a form is stored to the letter and read back unchanged', () => {
  const form = { ...emptyAccount, account: ' 满满 ', password: '"1<2"\n' }
  const stored = serializeTemplateForm(form, ACCOUNT)
  expect(stored).toBe(
    '[{"key":"账号","value":" 满满 "},{"key":"密码","value":"\\"1<2\\"\\n"},{"key":"网站","value":""},{"key":"备注","value":""}]',
  )
  expect(readTemplateForm(stored, ACCOUNT)).toEqual(form)
  const address = { region: '北京市-市辖区-朝阳区', detailAddress: '', name: '', phone: '' }
  expect(readTemplateForm(serializeTemplateForm(address, ADDRESS), ADDRESS).region).toBe('北京市市辖区朝阳区')
})

test('whatever is stored can be read, and survives an edit', () => {
  const cases: [content: string, form: object, lines: string[], unknown: string[]][] = [
    ['', {}, [], []],
    ['[]', {}, [], []],
    ['null', {}, ['null'], ['null']],
    ['{"broken', {}, ['{"broken'], ['{"broken']],
    ['记得带钥匙', {}, ['记得带钥匙'], ['记得带钥匙']],
    ['{"account":"a","username":"b"}', { account: 'a' }, ['账号: a', '账号: b'], ['b']],
    ['{"mobile":["1","",{"x":2}]}', {}, ['电话: 1 2'], ['1 2']],
    [
      '[{"key":" 账号 ","value":"a"},null,{"key":"账号","value":"b"},{"key":"PIN","value":7}]',
      { account: 'b' },
      ['账号: a', '账号: b', 'PIN: 7'],
      ['a', '7'],
    ],
  ]
  for (const [content, form, lines, unknown] of cases) {
    expect(readTemplateForm(content, ACCOUNT), content).toEqual({ ...emptyAccount, ...form })
    expect(formatVaultContentLines(content, TYPE.PASSWORD), content).toEqual(lines)
    const others = unknownTemplateFields(content, ACCOUNT)
    expect(
      others.map(({ value }) => value),
      content,
    ).toEqual(unknown)
    const edited = serializeTemplateForm({ ...emptyAccount, ...form, website: 'w' }, ACCOUNT, others)
    expect(readTemplateForm(edited, ACCOUNT), content).toEqual({ ...emptyAccount, ...form, website: 'w' })
  }
  expect(formatVaultContentLines(' [1] ', TYPE.DEFAULT)).toEqual(['[1]'])
})
