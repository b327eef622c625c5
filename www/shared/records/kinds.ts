/*
 * Describes task, capital and cost records as data: where their rows come from, how cards and
 * detail pages show them, and what the forms send. Pages and helpers such as loadPages and
 * formFaults take these descriptions and do the work. In a field, `of` names the property of a
 * received row and `as` the name in a request, and the two may be spelled differently. The task
 * type, project number and phone are read once, while the module loads, so a later change of them
 * doesn't reach these objects.
 */
import type { FieldRule } from '../forms/fieldRules'
import { myMessage } from '../people/session'
import { loadedAt } from '../photos/loadTime'
import { type CapitalRecord, type CostRecord, sameId, type TaskRecord } from '../requests/actions'
import type { RecordKind } from './RecordKind'

/** What the server calls each kind of task, and what adding one is called. */
const taskLabels = new Map([
  ['进度', '进度任务上传'],
  ['安全', '安全事项上传'],
  ['质量', '质量工程上传'],
  ['物资', '物资事项上传'],
])

/**
 * Renamed to what the requests call them, so that the forms can use the shorthand in `also`. These
 * are copies from load time, whereas askForPage reads the project number anew for each request.
 */
const { projectNo: projectno, phone: mobile } = myMessage

/**
 * There is no pattern here, only a message for a moment that wasn't chosen: the pickers write the
 * text, not the user.
 */
const noTime: FieldRule = { empty: '请选择日期时间' }
/**
 * The sign is optional, and a point needs one or two digits behind it: "+1500" and "2.50" pass,
 * "-", "." and "+1.2.3" don't. The rules for costs and profit below are spread from this one, so a
 * change here reaches them too.
 */
const anyAmount: FieldRule = {
  empty: '金额格式有误',
  // Nobody counts parts of a fen. "1.234" may be somebody's 1234.
  accepts: (text) => /^[+-]?\d+(\.\d{1,2})?$/.test(text),
  wrong: '金额格式有误',
  takes: '请输入金额，如 28500.50',
}

/** The kind of task that the page's address names. */
export const tasks = tasksOf(new URLSearchParams(location.search).get('type') ?? '')

/**
 * Called by `tasks` above while the module loads. The function itself is hoisted, but the
 * constants that it reads are not: taskLabels, projectno, mobile and noTime have to stay above
 * `tasks`, or loading throws.
 */
function tasksOf(type: string): RecordKind<TaskRecord> {
  // A type that the map doesn't know gets the general label, and still goes to the server as it
  // stands.
  const label = taskLabels.get(type) ?? '上传'
  // The page size also decides how a record is addressed: with 7 rows to a page, recordAddress
  // turns place 16 into page 3, position 2, and findRecord has to ask with the same size to find
  // it there.
  return {
    source: { action: 'getTaskList', query: { type }, pageSize: 7 },
    list: {
      firstTitle: '项目：列表',
      // The first row's own type goes before the one in the address, which serves while the list
      // is empty and `first` is undefined.
      title: ([first]) => `${first?.type ?? type}列表`,
      // This `type` is the row's and hides the one from the address.
      lines: ({ type, title, content }) => [
        [`${type}名称`, title, 'strong'],
        [`${type}内容`, content],
      ],
      detailPage: 'view/cyPageDet',
      add: { label, page: 'view/addMatter' },
    },
    detail: {
      firstTitle: '项目：列表',
      // The title follows the record's own type, while the field labels below were built from the
      // address's type.
      title: ({ type }) => `${type}详情`,
      // Of the three kinds only tasks can be closed; the other two have no such check.
      isClosed: ({ isRead }) => sameId(isRead, 1),
      fields: [
        { label: `${type}名称`, of: 'title', as: 'title' },
        { label: `${type}内容`, of: 'content', as: 'content', input: 'area' },
        { label: '上传人', of: 'name' },
        { label: '开始时间', of: 'startTime', as: 'starttime', input: 'moment' },
        { label: '结束时间', of: 'endTime', as: 'endtime', input: 'moment' },
        { label: '备注', of: 'remark', as: 'remark', input: 'area' },
        { of: 'images', as: 'images' },
      ],
      save: { action: 'editTask', also: { updatetime: loadedAt } },
    },
    add: {
      title: label,
      form: {
        action: 'addTask',
        also: { type, projectno, mobile },
        fields: [
          { as: 'title', hint: `${type}名称`, rule: { empty: '标题不能为空' }, whenLeft: true },
          {
            as: 'content',
            hint: `${type}内容`,
            input: 'area',
            rule: { empty: '内容不能为空' },
            whenLeft: true,
          },
          { as: 'remark', hint: '备注' },
          {
            as: 'starttime',
            input: 'moment',
            label: '任务开始时间',
            hints: ['选择开始日期', '选择开始时刻'],
            rule: noTime,
          },
          {
            as: 'endtime',
            input: 'moment',
            label: '任务结束时间',
            after: 'starttime',
            hints: ['选择结束日期', '选择结束时刻'],
            rule: noTime,
          },
        ],
        submit: label,
        done: '成功',
      },
    },
  }
}

/**
 * The sign of `money` tells income from spending, so form and detail page both take signed
 * amounts. Only the detail page has `keepsSign`, since only there an earlier sign exists that
 * typing bare digits could lose.
 */
export const capital: RecordKind<CapitalRecord> = {
  source: { action: 'getCapitalListByProjectNo', pageSize: 5 },
  list: {
    firstTitle: '项目：资金列表',
    title: () => '资金列表',
    // The project's number is part of the label and the record's id is the value.
    lines: ({ projectNo, id, title, content }) => [
      [`${projectNo}编号`, id],
      ['资金任务名称', title, 'strong'],
      ['资金往来公司名称', content],
    ],
    detailPage: 'view/capitalDet',
    add: { label: '上传资金事项', page: 'view/addCapital' },
  },
  detail: {
    firstTitle: '资金事件详情',
    title: () => '资金事件详情',
    fields: [
      { label: '资金任务名称', of: 'title', as: 'title' },
      { label: '资金来源公司名称', of: 'content', as: 'content' },
      { label: '上传人', of: 'name' },
      { label: '任务发布时间', of: 'time', as: 'time', input: 'moment' },
      {
        label: '收入／支出',
        of: 'money',
        as: 'money',
        input: 'signedAmount',
        keepsSign: true,
        rule: anyAmount,
      },
      { label: '备注', of: 'remark', as: 'remark', input: 'area' },
    ],
    save: { action: 'editCapital', also: { images: '', updatetime: loadedAt } },
  },
  add: {
    title: '资金事项上传',
    form: {
      action: 'addCapitalTask',
      also: { projectno, mobile },
      fields: [
        { as: 'title', hint: '资金任务名称', rule: { empty: '事项名不能为空' }, whenLeft: true },
        { as: 'content', hint: '资金往来公司名称', rule: { empty: '来源公司不能为空' }, whenLeft: true },
        { as: 'remark', hint: '备注' },
        { as: 'money', hint: '金额', input: 'signedAmount', rule: anyAmount },
        { as: 'time', input: 'moment', label: '任务发生时间', hints: ['选择日期', '选择时刻'], rule: noTime },
      ],
      submit: '上传资金任务',
      done: '修改成功',
    },
  },
}

/** Without a sign: there is no choice between income and spending. */
const costAmount: FieldRule = {
  ...anyAmount,
  // Stands behind the spread so that it replaces the signed pattern: "0" and "1500" pass, "+1500"
  // and "-5" don't. The message for a wrong amount stays that of anyAmount.
  accepts: (text) => /^\d+(\.\d{1,2})?$/.test(text),
  empty: '成本项目名称，已完成合同金额，已完成成本，未完成成本不能为空',
}

/** What was entered once may be taken out again. */
const changedCost: FieldRule = { ...costAmount, empty: '' }
/**
 * Built on anyAmount and not on costAmount because a planned profit can be a loss: "-300" passes
 * here and fails for a cost.
 */
const changedProfit: FieldRule = { ...anyAmount, empty: '' }

/**
 * No field of the form for adding has `whenLeft`, so formFaults reports just the first fault. That
 * is why the title and the three amounts share one message that names all four: whichever is
 * empty, the user reads the whole list once.
 */
export const cost: RecordKind<CostRecord> = {
  source: { action: 'getCostListByProjectNo', pageSize: 5 },
  list: {
    firstTitle: '项目：成本列表',
    title: () => '项目成本',
    lines: ({ title, planedMoney }) => [
      ['成本项目名称', title, 'strong'],
      ['计划利润(元)', planedMoney, 'amount'],
    ],
    detailPage: 'view/costDet',
    add: { label: '添加成本项目', page: 'view/addCost' },
  },
  detail: {
    firstTitle: '成本详情',
    fields: [
      { label: '成本项目名称', of: 'title', as: 'title' },
      {
        label: '已完成合同金额',
        of: 'completedMoney',
        as: 'completedmoney',
        input: 'amount',
        rule: changedCost,
      },
      { label: '已发生成本', of: 'happenedMoney', as: 'happenedmoney', input: 'amount', rule: changedCost },
      {
        label: '未发生成本',
        of: 'notHappenedMoney',
        as: 'nothappenedmoney',
        input: 'amount',
        rule: changedCost,
      },
      // The server's own spelling.
      { label: '计划利润', of: 'planedMoney', as: 'planedoney', input: 'signedAmount', rule: changedProfit },
      { label: '上传人', of: 'name' },
      { label: '发生时间', of: 'time', as: 'time', input: 'moment' },
      { label: '备注', of: 'remark', as: 'remark', input: 'area' },
    ],
    save: { action: 'editCost', also: { updatetime: loadedAt } },
  },
  add: {
    title: '成本项目上传',
    form: {
      action: 'addCostTask',
      also: { projectno, mobile },
      fields: [
        { as: 'title', hint: '成本项目名称', rule: { empty: costAmount.empty } },
        { as: 'completedmoney', hint: '已完成合同金额（元）', input: 'amount', rule: costAmount },
        { as: 'happenedmoney', hint: '已完成成本（元）', input: 'amount', rule: costAmount },
        { as: 'nothappenedmoney', hint: '未完成成本（元）', input: 'amount', rule: costAmount },
        { as: 'remark', hint: '备注' },
        {
          as: 'time',
          input: 'moment',
          label: '任务开始时间',
          hints: ['选择开始日期', '选择开始时刻'],
          rule: noTime,
        },
      ],
      submit: '上传成本任务',
      // With `||` an empty message gets the fallback too; `??` would let it through as a blank
      // alert.
      refused: (message) => message || '添加失败',
    },
    next: 'view/cost',
  },
}
