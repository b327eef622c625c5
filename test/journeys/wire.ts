/*
 * Checks recorded requests against a table of what the API server accepts. The `action` in the
 * query picks the entry; then the path and the names of the other query fields must fit it. The
 * values of the fields aren't looked at, so a right name with a wrong value passes.
 */
import { expect } from 'vitest'
import type { ActionName } from '../../www/shared/requests/actions'

/** What the API server expects: each action's path and the fields that come with it; one with "?" may be missing. */
const ACTIONS: Record<ActionName, [path: string, fields: string]> = {
  login: ['/user', 'mobile password cid imei'],
  register: ['/user', 'name nickname mobile email password'],
  resetPassword: ['/user', 'mobile newpassword confirmpassword'],
  setting: ['/user', 'userid icon nickname email mobile'],
  getDisclaimer: ['/user', ''],
  getAboutUs: ['/user', ''],
  checkUpdate: ['/user', 'apptype version'],
  getUploadContact: ['/user', ''],

  getBanner: ['/functions', ''],
  getPhoneListByProjectNo: ['/functions', 'projectno userid'],
  modifyTaskName: ['/functions', 'projectno userid projectname'],
  replaceEquipment: ['/functions', 'mobile cid imei'],
  getProjectListByUserId: ['/functions', 'userid'],
  getProjectMessage: ['/functions', 'projectno'],
  joinProject: ['/functions', 'projectno userid'],
  addProject: ['/functions', 'projectname userid'],
  getRoleListByProjectNo: ['/functions', 'projectno userid'],
  modifyRoleName: ['/functions', 'projectno mobile roleid'],
  deleteRoleName: ['/functions', 'projectno mobile mainuserid'],
  getApplicationMessageList: ['/functions', 'projectno receiverid'],
  addRoleName: ['/functions', 'projectno mobile roleid'],
  refuseJoinProject: ['/functions', 'projectno userid'],
  addFeedBack: ['/functions', 'content images mobile'],

  getTaskList: ['/functions', 'type pageindex pagesize id? projectno'],
  addTask: ['/functions', 'type projectno mobile title content starttime endtime remark images'],
  editTask: ['/functions', 'userid id uploaduserid title content starttime endtime remark images updatetime'],
  getCapitalListByProjectNo: ['/functions', 'projectno pageindex pagesize id?'],
  getCapitalTotalMoney: ['/functions', 'projectno'],
  addCapitalTask: ['/functions', 'projectno mobile title content money time remark'],
  editCapital: ['/functions', 'userid id uploaduserid title content money time remark images updatetime'],
  getCostListByProjectNo: ['/functions', 'projectno pageindex pagesize id?'],
  addCostTask: [
    '/functions',
    'projectno mobile title completedmoney happenedmoney nothappenedmoney time remark',
  ],
  editCost: [
    '/functions',
    'userid id uploaduserid title completedmoney happenedmoney nothappenedmoney planedoney time remark updatetime',
  ],
  getContractByProjectNo: ['/functions', 'projectno pageindex pagesize'],
  getDrawingByProjectNo: ['/functions', 'projectno pageindex pagesize'],
  getSupplierListByProjectNo: ['/functions', 'type? pageindex pagesize id? projectno'],
  addSupplier: ['/functions', 'projectno userid name linkman mobile'],
  modifySupplier: ['/functions', 'projectno userid id name linkman mobile'],
  getPromise: ['/functions', 'projectno supplierid id?'],
  addPromise: ['/functions', 'projectno userid supplierid title content starttime'],
  editPromise: ['/functions', 'userid id uploaduserid title content starttime'],

  getModelList: ['/model', 'mobile projectno'],
}

/** Fails when one of the requests is for the API server, and not as the server expects it. */
export function checkRequests(requests: URL[]): void {
  for (const { pathname, searchParams } of requests) {
    const name = searchParams.get('action')
    // Pages, pictures and scripts have no `action` and are passed over.
    if (name === null) continue
    // An action that the table lacks gives no path. As a pathname is a string, the next line then
    // fails and names the action.
    const [expectedPath, expected = ''] = ACTIONS[name as ActionName] ?? []
    expect(pathname, name).toBe(expectedPath)
    // A field sent twice is listed twice here, so it fails against a table that names it once.
    const sent = [...searchParams.keys()].filter((field) => field !== 'action')
    // Splitting '' gives one empty name, which the filter drops, so `getBanner` wants no fields.
    // An optional field is wanted just when it was sent: for `getPromise`, a request with
    // projectno and supplierid wants these two, and one that has id as well wants three. The "?"
    // goes last, since the filter still needs it.
    const wanted = expected
      .split(' ')
      .filter((field) => field && (!field.endsWith('?') || sent.includes(field.slice(0, -1))))
      .map((field) => field.replace('?', ''))
    // Both lists are sorted because the order in the query doesn't matter. A missing field fails
    // as well as one too many.
    expect(sent.sort(), `fields of ${name}`).toEqual(wanted.sort())
  }
}
