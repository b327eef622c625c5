import { expect, test, vi } from 'vitest'
import { fault, fieldRules, repeatOf } from './fieldRules'

vi.mock('../dialogs/dialogs', () => ({}))

test.each([
  ['name', '', '姓名不能为空'],
  ['name', '阿·凡提2', undefined],
  ['name', '十个字以内的名字才行', undefined],
  ['name', '十一个字的名字就太长啦啊', '请输入正确的姓名'],
  ['name', '李 雷', '请输入正确的姓名'],
  ['password', '12345', '密码格式有误'],
  ['password', 'abc_12', undefined],
  ['password', 'a'.repeat(20), undefined],
  ['password', 'a'.repeat(21), '密码格式有误'],
  ['password', 'abc-123', '密码格式有误'],
  ['mobile', '13800000001', undefined],
  ['mobile', '16800000001', '手机号码格式有误'],
  ['mobile', '19800000001', '手机号码格式有误'],
  ['mobile', '1380000000', '手机号码格式有误'],
  ['mobile', '138000000012', '手机号码格式有误'],
  ['nickname', '', '昵称不能为空'],
] as const)('%s "%s": %s', (field, text, message) => {
  expect(fault(fieldRules[field], text)).toBe(message)
})

test('a repeated password must be the same', () => {
  expect(fault(repeatOf('abc123'), '')).toBe('不能为空')
  expect(fault(repeatOf('abc123'), 'abc124')).toBe('必须与密码一致')
  expect(fault(repeatOf('abc123'), 'abc123')).toBeUndefined()
})
