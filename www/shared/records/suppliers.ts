/*
 * Describes suppliers and their commitments as data: lists, detail page and forms, each naming the
 * server action it uses. The forms that add something point to the same source object or factory
 * as the list they add to, so the two can't drift apart. Project and user are read from the
 * session once, when the module loads, and go along with each form.
 */
import type { FieldRule } from '../forms/fieldRules'
import { myMessage } from '../people/session'
import type { Commitment, Id, Supplier } from '../requests/actions'
import type { Cards, DetailPage, Form, ListPage, PagedSource, Source } from './RecordKind'

/**
 * Renamed here because the shorthand in `also` makes these names the field names: `projectno`, not
 * `projectNo`.
 */
const { projectNo: projectno, id: userid } = myMessage

/** The word stands apart on a wide button; plain blanks would be folded into one. */
const SUBMIT = '提\u00a0\u00a0\u00a0\u00a0交'

const refusedAdd = () => '添加失败'

export const suppliers: { source: PagedSource; list: ListPage<Supplier> } = {
  source: { action: 'getSupplierListByProjectNo', pageSize: 7 },
  list: {
    firstTitle: '项目：供应商列表',
    title: () => '供应商列表',
    lines: ({ name }) => [['供应商名称名称', name, 'strong']],
    detailPage: 'view/supplierDet',
  },
}

const notEmpty: FieldRule = { empty: '不能为空' }

export const newSupplier: Form = {
  action: 'addSupplier',
  list: suppliers.source,
  also: { projectno, userid },
  fields: [
    { as: 'name', hint: '填写供应商名称', rule: notEmpty },
    { as: 'linkman', hint: '填写联系人姓名', rule: notEmpty },
    { as: 'mobile', hint: '填写联系人电话', input: 'digits', rule: notEmpty },
  ],
  submit: SUBMIT,
  done: '添加成功',
  refused: refusedAdd,
}

const filled: FieldRule = { empty: '请填写数据' }

/**
 * Unlike the forms that add, this one names no `list` and no `refused` text; the `id` in `also`
 * tells which supplier is meant.
 */
export function changedSupplier(id: Id): Form {
  return {
    action: 'modifySupplier',
    also: { projectno, userid, id },
    fields: [
      { as: 'name', hint: '供应商名称', rule: filled },
      { as: 'linkman', hint: '联系人', rule: filled },
      { as: 'mobile', hint: '联系电话', rule: filled },
    ],
    submit: SUBMIT,
    done: '修改成功',
  }
}

/**
 * Takes its `list` from `commitments` with the same id, so the query matches that supplier's own
 * list.
 */
export function newCommitment(supplierid: Id): Form {
  return {
    action: 'addPromise',
    list: commitments(supplierid).source,
    also: { projectno, userid, supplierid },
    fields: [
      { as: 'title', hint: '填写供货名称', rule: filled },
      { as: 'content', hint: '填写进货评价', input: 'area', rule: filled },
      { as: 'starttime', input: 'moment', hints: ['选择开始日期', '选择开始时刻'], rule: filled },
    ],
    submit: SUBMIT,
    done: '添加成功',
    refused: refusedAdd,
  }
}

/** What a supplier delivered, and how it went. */
export function commitments(supplierid: Id): {
  source: Source
  list: Cards<Commitment>
  detail: DetailPage<Commitment>
} {
  // An `Id` may be a number or a text, and the query gets it as text: 7 becomes "7".
  return {
    source: { action: 'getPromise', query: { supplierid: String(supplierid) } },
    list: {
      // Rows spell it `startTime`, while the forms name the field `starttime`: keep both
      // spellings.
      lines: ({ title, startTime }) => [
        ['供货名称', title, 'strong'],
        ['提报时间', startTime],
      ],
      detailPage: 'view/supplierDets',
    },
    detail: {
      firstTitle: '履约情况详情',
      title: () => '履约情况详情',
      fields: [
        { label: '供货名称', of: 'title', as: 'title' },
        { label: '供货评价', of: 'content', as: 'content', input: 'area' },
        { label: '上传人', of: 'name' },
        { label: '开始时间', of: 'startTime', as: 'starttime', input: 'moment' },
      ],
      save: { action: 'editPromise' },
    },
  }
}
