/*
 * Keeps the capital and cost records of a project. Adding checks the member's role, editing
 * fetches the entry through `ownEntry`, and both take their values from the same `written`
 * function, so the same checks apply. The lists add the uploader to each entry. Amounts are stored
 * as text and become numbers only for the total.
 */
import { newId } from '../store'
import {
  field,
  filledField,
  type Handler,
  memberByMobile,
  ownEntry,
  pageOf,
  projectNoOf,
  type Question,
  Refusal,
  uploader,
} from './question'
import { MAY_WRITE } from './roles'

export const getCapitalListByProjectNo: Handler = (question) =>
  pageOf(question, question.data.capital, (entry) => {
    const { projectNo, id, title, content, money, time, remark } = entry
    return { projectNo, id, title, content, money, time, remark, ...uploader(question, entry) }
  })

export const getCapitalTotalMoney: Handler = (question) => {
  const projectNo = projectNoOf(question)
  // With +0.1 and -1500.3 the sum is 10 - 150030 = -150020 fen, which gives -1500.2. A project
  // without entries has 0.
  const own = question.data.capital.filter((entry) => entry.projectNo === projectNo)
  // Summed in whole fen: tenths of a yuan have no exact binary form.
  return { money: own.reduce((fen, { money }) => fen + Math.round(Number(money) * 100), 0) / 100 }
}

export const addCapitalTask: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = memberByMobile(question, projectNo, MAY_WRITE.capital)
  // A refused field throws before `push` runs, so no incomplete entry is left behind.
  data.capital.push({ id: newId(data), projectNo, userId, ...writtenCapital(question) })
  return undefined
}

export const editCapital: Handler = (question) => {
  const entry = ownEntry(question, question.data.capital, MAY_WRITE.capital)
  Object.assign(entry, writtenCapital(question))
  return undefined
}

function writtenCapital(question: Question) {
  const money = field(question, 'money')
  // `+1500` and `-0.5` pass, `1500万` does not. The total depends on this: a single amount that is
  // not a number would make the whole sum NaN.
  if (!/^[+-]?\d+(\.\d+)?$/.test(money)) throw new Refusal('金额格式有误')
  return {
    title: filledField(question, 'title', '事项名不能为空'),
    content: filledField(question, 'content', '往来公司不能为空'),
    money,
    time: field(question, 'time'),
    remark: field(question, 'remark'),
  }
}

export const getCostListByProjectNo: Handler = (question) =>
  pageOf(question, question.data.costs, (entry) => {
    // Everything but the project number goes out, so a new field of a cost would appear in the
    // replies by itself.
    const { projectNo: _, ...shown } = entry
    return { ...shown, ...uploader(question, entry) }
  })

export const addCostTask: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = memberByMobile(question, projectNo, MAY_WRITE.costs)
  // Adding takes no planned sum from the request. It stays empty until `editCost` sets it.
  data.costs.push({ id: newId(data), projectNo, userId, planedMoney: '', ...writtenCost(question) })
  return undefined
}

export const editCost: Handler = (question) => {
  const entry = ownEntry(question, question.data.costs, MAY_WRITE.costs)
  // The request's key is `planedoney`, spelled differently from the stored `planedMoney`.
  Object.assign(entry, writtenCost(question), { planedMoney: field(question, 'planedoney') })
  return undefined
}

function writtenCost(question: Question) {
  return {
    title: filledField(question, 'title', '成本项目名称不能为空'),
    completedMoney: field(question, 'completedmoney'),
    happenedMoney: field(question, 'happenedmoney'),
    notHappenedMoney: field(question, 'nothappenedmoney'),
    time: field(question, 'time'),
    remark: field(question, 'remark'),
  }
}
