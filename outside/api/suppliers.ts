/*
 * Keeps the suppliers of a project and the commitments recorded for each of them. Handlers that
 * write first check the member's role against `MAY_WRITE.suppliers`, then copy the checked fields
 * into a new or an existing record. A commitment carries the id of its supplier, by which
 * `getPromise` gathers them.
 */
import { newId, type Supplier } from '../store'
import {
  field,
  filledField,
  type Handler,
  memberById,
  ownEntry,
  pageOf,
  projectNoOf,
  type Question,
  Refusal,
  uploader,
} from './question'
import { MAY_WRITE } from './roles'

export const getSupplierListByProjectNo: Handler = (question) =>
  pageOf(question, question.data.suppliers, ({ id, name, linkMan, mobile }) => ({
    id,
    name,
    linkMan,
    mobile,
  }))

export const addSupplier: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = memberById(question, 'userid', projectNo, MAY_WRITE.suppliers)
  data.suppliers.push({ id: newId(data), projectNo, userId, ...writtenSupplier(question) })
  return undefined
}

/** Any member who sees the suppliers may correct one. */
export const modifySupplier: Handler = (question) => {
  memberById(question, 'userid', projectNoOf(question), MAY_WRITE.suppliers)
  // The fields are all read before anything is assigned, so a blank one leaves the supplier as it
  // was. Its id, project and `userId` stay.
  Object.assign(supplierOf(question, 'id'), writtenSupplier(question))
  return undefined
}

export const getPromise: Handler = (question) => {
  const supplier = supplierOf(question, 'supplierid')
  // New commitments are appended, so reversing puts the newest first. filter has made a new array,
  // so the stored order is untouched.
  const own = question.data.commitments.filter(({ supplierId }) => supplierId === supplier.id).reverse()
  return {
    dataList: own.map((entry) => {
      const { id, title, content, startTime } = entry
      return { id, title, content, startTime, ...uploader(question, entry) }
    }),
  }
}

export const addPromise: Handler = (question) => {
  const { data } = question
  const projectNo = projectNoOf(question)
  const { id: userId } = memberById(question, 'userid', projectNo, MAY_WRITE.suppliers)
  const supplierId = supplierOf(question, 'supplierid').id
  data.commitments.push({ id: newId(data), projectNo, userId, supplierId, ...writtenCommitment(question) })
  return undefined
}

export const editPromise: Handler = (question) => {
  // The project comes from the entry itself here, not from a field of the request, and only the
  // member who added the entry gets past this.
  const entry = ownEntry(question, question.data.commitments, MAY_WRITE.suppliers)
  Object.assign(entry, writtenCommitment(question))
  return undefined
}

/**
 * Looks only within the requested project, so the id of another project's supplier is refused. Ids
 * are compared as text: "07" doesn't find supplier 7.
 */
function supplierOf(question: Question, name: string): Supplier {
  const projectNo = projectNoOf(question)
  const id = field(question, name)
  const supplier = question.data.suppliers.find(
    (supplier) => supplier.projectNo === projectNo && String(supplier.id) === id,
  )
  if (!supplier) throw new Refusal('供应商不存在')
  return supplier
}

function writtenSupplier(question: Question) {
  return {
    name: filledField(question, 'name', '供应商名称不能为空'),
    linkMan: filledField(question, 'linkman', '联系人不能为空'),
    mobile: filledField(question, 'mobile', '联系电话不能为空'),
  }
}

function writtenCommitment(question: Question) {
  return {
    title: filledField(question, 'title', '供货名称不能为空'),
    content: filledField(question, 'content', '供货评价不能为空'),
    startTime: field(question, 'starttime'),
  }
}
