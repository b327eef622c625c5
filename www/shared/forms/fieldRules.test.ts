/*
 * Runs texts through the field rules and the readers of amounts and numbers, without a form.
 * `fault` answers the alert's text, or undefined when the field passes; the readers answer a
 * normalized text, and `readAmount` undefined for what it can't surely read.
 */
import { expect, test, vi } from 'vitest'
import { fault, fieldRules, repeatOf } from './fieldRules'
import { readAmount, readMobile, readNumber } from './numbers'

// An empty module will do, since only `pass` calls `showAlert`, and these tests stop at `fault`.
vi.mock('../dialogs/dialogs', () => ({}))

// `fault` drops the last blank before it checks, so "李雷 " passes while a lone blank counts as
// empty.
test.each([
  ['name', '', '姓名不能为空'],
  ['name', '阿·凡提2', undefined],
  ['name', '十个字以内的名字才行', undefined],
  ['name', '十一个字的名字就太长啦啊', '请输入正确的姓名'],
  ['name', '李 雷', '请输入正确的姓名'],
  ['name', '李雷 ', undefined],
  ['password', '12345', '密码格式有误'],
  ['password', 'abc_12', undefined],
  ['password', 'a'.repeat(20), undefined],
  ['password', 'a'.repeat(21), '密码格式有误'],
  ['password', 'abc-123', '密码格式有误'],
  ['mobile', '13800000001', undefined],
  ['mobile', '16800000001', undefined],
  ['mobile', '12800000001', '手机号码格式有误'],
  ['mobile', '1380000000', '手机号码格式有误'],
  ['mobile', '138000000012', '手机号码格式有误'],
  ['nickname', ' ', '昵称不能为空'],
] as const)('%s "%s": %s', (field, text, message) => {
  expect(fault(fieldRules[field], text)).toBe(message)
})

test('a repeated password must be the same', () => {
  expect(fault(repeatOf('abc123'), '')).toBe('不能为空')
  expect(fault(repeatOf('abc123'), 'abc124')).toBe('必须与密码一致')
  expect(fault(repeatOf('abc123'), 'abc123')).toBeUndefined()
})

// A unit moves the point: "1.23456万" takes four digits of its fraction into the whole, 1 and 2345,
// and leaves .6.
test.each([
  ['-28,500.50', '-28500.50'],
  ['−28500', '-28500'],
  ['+1500', '+1500'],
  ['￥１，２００。５ 元', '1200.5'],
  ['120万', '1200000'],
  ['0.5万元', '5000'],
  ['1.23456万', '12345.6'],
  ['1.2亿', '120000000'],
  ['0', '0'],
  ['1,5', undefined],
  ['100-200', undefined],
  ['1万5', undefined],
  ['约500', undefined],
  ['1.2.3', undefined],
  ['1.234,50', undefined],
  ['0,500', undefined],
  ['12,5万', undefined],
  ['1a5', undefined],
  ['1e5', undefined],
  ['3w', undefined],
  ['100 200', undefined],
  ['500①', undefined],
  ['', undefined],
])('the amount "%s" is %s', (text, amount) => {
  expect(readAmount(text)).toBe(amount)
})

test('numbers are read as people and their phones write them', () => {
  expect(readNumber(' 610003\u200b ')).toBe('610003')
  for (const text of ['+86 138-0000-0001', '\u202d13800000001\u202c', '１３８ 0000 0001']) {
    expect(readMobile(text), text).toBe('13800000001')
  }
  expect(readMobile('021-5550')).toBe('0215550')
})
