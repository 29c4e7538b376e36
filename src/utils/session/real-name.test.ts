import { expect, test } from 'vitest'
import { genderOfIdCard, maskIdCard, maskName } from './real-name'

test.each([
  ['李小明', '李*明'],
  ['欧阳小明', '欧**明'],
  ['王五', '王*'],
  ['张', '张*'],
  ['', ''],
])('%s is shown as "%s"', (name, masked) => expect(maskName(name)).toBe(masked))

test('an identity number shows its ends alone, and tells the gender', () => {
  expect(maskIdCard('110101199001011234')).toBe('1****************4')
  expect(
    ['110101199001011294', '11010119900101128X', '1101011990010112X4', '123'].map(genderOfIdCard),
  ).toEqual([1, 2, 0, 0])
})
