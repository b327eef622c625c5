/*
 * Checks isSameEntry, which decides whether a list's row shows the entry that was sent. A table
 * lays changes over one matching row and names the verdict for each.
 */
import { expect, test } from 'vitest'
import { isSameEntry } from './isSameEntry'

const sent = {
  projectno: '610001',
  mobile: '13800000001',
  title: '钢筋 & 水泥',
  money: '-28500.50',
  time: '2026-03-09 07:05',
  remark: '',
  content: '浇筑完成👍明日拆模',
  images: 'http://a/1.jpg',
}
/**
 * The row has no projectno, remark, content or images. Fields that a row lacks are skipped, so it
 * matches as it stands.
 */
const row = {
  id: 7,
  userId: 3,
  mobile: '13800000001',
  title: '钢筋 & 水泥',
  money: '-28500.50',
  time: sent.time,
}

// Amounts may differ by less than 0.01: -28,500.5049 is 0.0049 off and still matches. Text may end
// where the "👍" stood, but 浇筑 is shorter than that.
test.each([
  ['as it was sent', {}, true],
  [
    'with an amount and a time in the server’s own form',
    { money: -28500.5, time: '2026-3-9 7:05:00.0' },
    true,
  ],
  ['with a rounded amount', { money: '-28,500.5049' }, true],
  ['with the day alone', { time: '2026/03/09' }, true],
  ['with an empty field as null, and photos elsewhere', { remark: null, images: 'https://b/x.jpg' }, true],
  ['without the blank at a line’s end', { title: '钢筋 & 水泥\r\n' }, true],
  ['without a sign that its database lacks', { content: '浇筑完成????明日拆模' }, true],
  ['that ends at such a sign', { content: '浇筑完成' }, true],
  ['with half of the text', { content: '浇筑' }, false],
  ['of somebody else', { mobile: '13900000002' }, false],
  ['with another name', { title: '钢筋' }, false],
  ['with another sign', { money: '28500.50' }, false],
  ['a minute later', { time: '2026-03-09 07:06' }, false],
  ['without a time', { time: '' }, false],
  ['with a remark', { remark: '0' }, false],
])('a row %s', (_, other, isSame) => {
  expect(isSameEntry(sent, { ...row, ...other })).toBe(isSame)
})
