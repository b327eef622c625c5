/*
 * Checks which home tiles refuse a role, and with which words.
 */
import { expect, test } from 'vitest'
import { refusal, tiles } from './roleGates'

/**
 * The contract tile brings its own text; the others fall back on the common one.
 */
const CONTRACTS = '您没用权限访问此内容'
const OTHERS = '您没有权限访问此内容'

// A full-width slash makes another role name, refused like a missing one.
test.each([
  ['系统管理员', {}],
  ['总经理/项目经理', {}],
  ['办公室主任', {}],
  ['商务经理', {}],
  ['预算员', { 资金: OTHERS }],
  ['物资经理', { 资金: OTHERS, 成本: OTHERS }],
  ['总工程师', { 资金: OTHERS, 成本: OTHERS }],
  ['资料员', { 合同: CONTRACTS, 资金: OTHERS, 成本: OTHERS, 供应商: OTHERS }],
  ['施工员', { 合同: CONTRACTS, 资金: OTHERS, 成本: OTHERS }],
  ['总经理／项目经理', { 合同: CONTRACTS, 资金: OTHERS, 成本: OTHERS }],
  [undefined, { 合同: CONTRACTS, 资金: OTHERS, 成本: OTHERS }],
])('%s is refused %j', (roleName, refused) => {
  const refusals = tiles.map((tile) => [tile.label, refusal(tile, roleName)])
  expect(Object.fromEntries(refusals.filter(([, text]) => text))).toEqual(refused)
})
