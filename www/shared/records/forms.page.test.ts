/*
 * Feeds the forms of kinds.ts and suppliers.ts to formFaults and compares the alerts word for word
 * and in order. No page is drawn: each case names a form, the fields that are filled in and the
 * messages that must come out.
 */
import { expect, test } from 'vitest'
import { formFaults } from './formFaults'
import { capital, cost, tasks } from './kinds'
import type { Form } from './RecordKind'
import { changedSupplier, newCommitment, newSupplier } from './suppliers'

const time = '2026-03-09 07:05'
/**
 * Complete entries from which the cases spoil one field at a time, so that an alert can come from
 * that field alone.
 */
const capitalEntry = { title: 'a', content: 'b', time, money: '+1500' }
/**
 * A cost of 0 is an amount and not an empty field, so this entry must pass.
 */
const costEntry = { title: 'a', completedmoney: '1', happenedmoney: '0', nothappenedmoney: '2.50', time }
const noCost = '成本项目名称，已完成合同金额，已完成成本，未完成成本不能为空'

/** What the user hears when only these fields are filled in. */
const cases: [name: string, form: Form, filled: Record<string, string>, alerts: string[]][] = [
  ['task', tasks.add.form, {}, ['标题不能为空', '内容不能为空']],
  ['task', tasks.add.form, { content: 'b', starttime: time }, ['标题不能为空']],
  ['task', tasks.add.form, { title: 'a', content: 'b', starttime: time }, ['请选择日期时间']],
  ['task', tasks.add.form, { title: 'a', content: 'b', starttime: time, endtime: time }, []],
  ['capital', capital.add.form, {}, ['事项名不能为空', '来源公司不能为空']],
  ['capital', capital.add.form, { ...capitalEntry, money: '-' }, ['金额格式有误']],
  ['capital', capital.add.form, { ...capitalEntry, money: '+1.2.3' }, ['金额格式有误']],
  // Somebody else's 1234.
  ['capital', capital.add.form, { ...capitalEntry, money: '+1.234' }, ['金额格式有误']],
  ['capital', capital.add.form, { ...capitalEntry, time: '' }, ['请选择日期时间']],
  ['capital', capital.add.form, capitalEntry, []],
  ['cost', cost.add.form, {}, [noCost]],
  ['cost', cost.add.form, { ...costEntry, nothappenedmoney: '' }, [noCost]],
  ['cost', cost.add.form, { ...costEntry, happenedmoney: '.' }, ['金额格式有误']],
  ['cost', cost.add.form, { ...costEntry, time: '' }, ['请选择日期时间']],
  ['cost', cost.add.form, costEntry, []],
  ['supplier', newSupplier, { name: 'a', mobile: '1' }, ['不能为空']],
  ['changed supplier', changedSupplier(1), { name: 'a' }, ['请填写数据']],
  ['commitment', newCommitment(1), { title: 'a', content: 'b' }, ['请填写数据']],
  ['commitment', newCommitment(1), { title: 'a', content: 'b', starttime: time }, []],
]

// The index tells apart the cases that share a form's name.
test.each(cases)('%s %#', (_, { fields }, filled, alerts) => {
  // A field that nobody touched holds an empty text. Without this its rule would get undefined;
  // what a case fills in is spread last and wins.
  const empty = Object.fromEntries(fields.map(({ as }) => [as, '']))
  expect(formFaults(fields, { ...empty, ...filled })).toEqual(alerts)
})
