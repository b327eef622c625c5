import { expect, test } from 'vitest'
import { serveStandIns } from '../../test/fixtures/standIns'
import { actions } from '../../www/shared/requests/actions'
import { controlOf } from '../control'

const { address } = serveStandIns()

/**
 * Describes just what `newest` reads. The rows compare the reply as a whole.
 */
interface Reply {
  success: boolean
  dataList: { content: { id: number }[] }
}

async function ask(question: string): Promise<Reply> {
  const response = await fetch(`${address()}/${question}`)
  // Holds for refusals too: they also come with status 200, and only `success` tells them apart.
  expect(response.status).toBe(200)
  return (await response.json()) as Reply
}

/**
 * The query starts with the bare name of the action, which the last check cuts off at the first
 * `&`.
 */
type Row = [query: string, reply: unknown]

/**
 * For records whose ids are not read beforehand, such as those that the rows add.
 */
const anId = expect.any(Number)
const done = expect.objectContaining({ success: true })
/**
 * Compared as a whole, so a refusal that carried anything besides these two keys would fail.
 */
const refused = (message: string) => ({ success: false, message })
/**
 * The reply may have further keys at its top, such as `message`. Inside the named fields nothing
 * is left open: an extra key in an entry of a list fails the row.
 */
const holding = (fields: object) => expect.objectContaining({ success: true, ...fields })
/**
 * `listing(0)` expects an empty list with no pages at all, not one empty page.
 */
const listing = (totalPages: number, ...content: unknown[]) => holding({ dataList: { content, totalPages } })

test('every action takes the fields and gives the reply that the app expects', async () => {
  const control = controlOf(address())
  // 甲 is given no role here, yet the rows expect him to be 系统管理员, so most changes to the project
  // are asked for with his id. 乙 has role 8, which lets him add tasks and costs but not rename the
  // project.
  const { projectNo, members } = await control.addProject({
    projectName: '一号楼',
    members: [
      { name: '甲', mobile: '13900000001', email: 'j@a.cn', icon: 'http://a/b.png' },
      { name: '乙', mobile: '13900000002', roleId: 8 },
    ],
    tasks: Array.from({ length: 8 }, (_, i) => ({ title: `任务${i + 1}`, content: '旧', type: '安全' })),
    capital: [
      { title: '收', content: '子公司', money: '+0.1', time: 't' },
      { title: '支', content: '丑公司', money: '-1500.3' },
    ],
    costs: [{ title: '土方', planedMoney: '3', by: '乙' }, { title: '桩基' }],
    suppliers: [
      { name: '钢厂', linkMan: '戊', mobile: '123', commitments: [{ title: '钢筋', content: '好' }] },
    ],
    contracts: [{ file: '/static/合同.docx' }],
    drawings: [{ file: 'http://elsewhere/图.pdf', by: '乙' }],
    models: [{ path: 'models/none.vkt', modelname: '主楼', createtime: '2017-07-05 09:03', by: '乙' }],
  })
  const other = await control.addProject({
    projectName: '二号楼',
    members: [
      { name: '丙', mobile: '13900000003' },
      { name: '丁', mobile: '13900000004' },
    ],
  })
  // Takes the ids by position, so the order of the names must match the members above: two of the
  // first project, then two of the second. 丙 and 丁 are thus strangers to the first project until
  // they ask to join.
  const [jia, yi, bing, ding] = [...members, ...other.members].map(({ id }) => id)
  // Ends with the bare name `pagesize`, so that each query can add its own number.
  const list = `projectno=${projectNo}&pageindex=1&pagesize`
  // Lists run from new to old, so the first entry is the one that the sketch names last: 支 for the
  // capital and 桩基 for the costs.
  const newest = async (action: string) =>
    (await ask(`functions?action=${action}&${list}=9`)).dataList.content[0].id
  const task = await newest('getTaskList&type=安全')
  const capital = await newest('getCapitalListByProjectNo')
  const cost = await newest('getCostListByProjectNo')
  const supplier = await newest('getSupplierListByProjectNo')
  // Relies on ids being given out one after the other, and on the commitment being made directly
  // after its supplier.
  const commitment = supplier + 1

  // What a record tells of its uploader. The `setting` rows change the nickname, icon and email of
  // 乙, but neither his name nor his number, so `byYi` holds throughout.
  const byJia = { name: '甲', mobile: '13900000001', userId: jia }
  const byYi = { name: '乙', mobile: '13900000002', userId: yi }
  const login = expect.objectContaining({
    id: jia,
    mobile: '13900000001',
    icon: 'http://a/b.png',
    email: 'j@a.cn',
    nickname: '甲',
  })
  // Ends with the bare name `id`, to which each row adds the number of the record to edit.
  const editing = `updatetime=2017-07-05 9:3:7&userid=${jia}&uploaduserid=${jia}&id`
  // Serves both for adding and for editing, so the new and the edited record must come back alike
  // except for their ids and uploaders.
  const newTask = 'title=验收&content=合格&starttime=s&endtime=e&remark=r&images=x,y'
  // A bare `+` in a query means a space, so the sign is sent as `%2B` and must come back as
  // `+1500`.
  const newCapital = 'title=款&content=寅公司&time=t&remark=r&money=%2B1500'
  const newCost = 'title=桩&completedmoney=1&happenedmoney=2&nothappenedmoney=3&time=t&remark=r'
  const aTask = {
    type: '安全',
    title: '验收',
    content: '合格',
    startTime: 's',
    endTime: 'e',
    remark: 'r',
    images: 'x,y',
    isRead: 0,
  }
  // Entries of the capital list name their project, while those of the other lists do not.
  const aSum = { projectNo, title: '款', content: '寅公司', money: '+1500', time: 't', remark: 'r' }
  // `planedMoney` is left to the rows, because it is empty after adding and 4 after editing.
  const aCost = {
    title: '桩',
    completedMoney: '1',
    happenedMoney: '2',
    notHappenedMoney: '3',
    time: 't',
    remark: 'r',
  }
  const stranger = refused('您不是该项目的成员')

  // The first login binds device `one`. The login from `two` is held back but noted, and the first
  // rows of `functions` depend on that. 己 takes a number, which 庚 is then refused, and logs in
  // with the password that was reset in between. For version 1.0.3 there is no update, for 1.0.2
  // and 0.9.12 there is. The last row asks for an action that exists, but under another path.
  const user: Row[] = [
    [
      'login&mobile=13900000001&password=pellaro&cid=c&imei=one',
      holding({ sendmessage: false, user: login }),
    ],
    ['login&mobile=13900000001&password=wrong&cid=c&imei=one', refused('用户名或密码错误')],
    [
      'login&mobile=13900000001&password=pellaro&cid=c&imei=two',
      expect.objectContaining({ success: false, sendmessage: true, user: login }),
    ],
    ['register&name=己&nickname=己&mobile=13900000009&email=&password=abc_123', done],
    ['register&name=庚&nickname=庚&mobile=13900000009&email=&password=abc_123', refused('该手机号码已注册')],
    ['resetPassword&mobile=13900000009&newpassword=new_123&confirmpassword=new_123', done],
    [
      'resetPassword&mobile=13900000008&newpassword=new_123&confirmpassword=new_123',
      refused('该手机号码未注册'),
    ],
    ['login&mobile=13900000009&password=new_123&cid=&imei=', holding({ sendmessage: false })],
    [
      `setting&userid=${yi}&icon=i&nickname=n&email=e&mobile=13900000002`,
      holding({ user: expect.objectContaining({ id: yi, icon: 'i', nickname: 'n', email: 'e' }) }),
    ],
    [`setting&userid=${yi}&icon=i&nickname=n&email=e&mobile=13900000001`, refused('该手机号码已注册')],
    ['getDisclaimer', holding({ disclaimer: expect.stringContaining('<p>') })],
    ['getAboutUs', holding({ aboutus: expect.stringContaining('<p>') })],
    ['getUploadContact', holding({ uploadContact: expect.any(String) })],
    ['checkUpdate&apptype=ios&version=1.0.3', expect.objectContaining({ success: false })],
    [
      'checkUpdate&apptype=ios&version=1.0.2',
      holding({ ios: { version: '1.0.3', descriptions: expect.any(String) } }),
    ],
    [
      'checkUpdate&apptype=android&version=0.9.12',
      holding({ android: { version: '1.0.3', descriptions: expect.any(String), url: `${address()}/` } }),
    ],
    ['getTaskList', refused('未知的操作：getTaskList')],
  ]

  // 丙 gets a role and is removed again, 丁 is turned down, so the later rows treat 丙 as a stranger.
  // One task added to the eight makes nine, at two a page 5 pages. The capital starts at 0.1 -
  // 1500.3 = -1500.2. Adding 1500 and turning the -1500.3 into 1500 gives 3000.1. `cost - 1` is
  // 土方, which 乙 uploaded, so 甲 may not edit it.
  const functions: Row[] = [
    ['replaceEquipment&mobile=13900000001&cid=c&imei=three', refused('请先在本设备上登录')],
    ['replaceEquipment&mobile=13900000001&cid=c&imei=two', holding({ user: login })],
    [
      'getBanner',
      holding({ listBanner: expect.arrayContaining([{ image: expect.stringMatching(/^http/) }]) }),
    ],

    // Projects and their people
    [
      `getProjectListByUserId&userid=${yi}`,
      holding({
        listProject: [{ projectNo, projectName: '一号楼' }],
        listVUserRole: [{ name: '乙', roleName: '预算员', roleId: 8 }],
      }),
    ],
    [`modifyTaskName&projectno=${projectNo}&userid=${jia}&projectname=甲楼`, done],
    [`modifyTaskName&projectno=${projectNo}&userid=${yi}&projectname=乙楼`, refused('您的角色没有此权限')],
    [`getProjectMessage&projectno=${projectNo}`, holding({ project: { projectNo, projectName: '甲楼' } })],
    [`getProjectMessage&projectno=${projectNo.slice(0, -1)}`, refused('项目不存在')],
    [`joinProject&projectno=${projectNo}&userid=${bing}`, done],
    [`joinProject&projectno=${projectNo}&userid=${ding}`, done],
    [`joinProject&projectno=${projectNo}&userid=${yi}`, refused('您已是该项目的成员')],
    [
      `getApplicationMessageList&projectno=${projectNo}&receiverid=${jia}`,
      holding({
        requestRoleMsg: [
          { senderId: bing, projectNo, mobile: '13900000003', username: '丙' },
          { senderId: ding, projectNo, mobile: '13900000004', username: '丁' },
        ],
      }),
    ],
    [`getApplicationMessageList&projectno=${projectNo}&receiverid=${yi}`, refused('您的角色没有此权限')],
    [`addRoleName&projectno=${projectNo}&mobile=13900000003&roleid=13`, done],
    [`refuseJoinProject&projectno=${projectNo}&userid=${ding}`, done],
    [`addRoleName&projectno=${projectNo}&mobile=13900000004&roleid=1`, refused('该用户没有申请加入此项目')],
    [
      `getRoleListByProjectNo&projectno=${projectNo}&userid=${jia}`,
      holding({
        listRole: [
          { name: '甲', mobile: '13900000001', roleName: '系统管理员' },
          { name: '乙', mobile: '13900000002', roleName: '预算员' },
          { name: '丙', mobile: '13900000003', roleName: '办公室主任' },
        ],
      }),
    ],
    [`modifyRoleName&projectno=${projectNo}&mobile=13900000002&roleid=12`, done],
    [`modifyRoleName&projectno=${projectNo}&mobile=13900000002&roleid=15`, refused('角色不存在')],
    [
      `deleteRoleName&projectno=${projectNo}&mobile=13900000003&mainuserid=${yi}`,
      refused('您的角色没有此权限'),
    ],
    [`deleteRoleName&projectno=${projectNo}&mobile=13900000003&mainuserid=${jia}`, done],
    [
      `getPhoneListByProjectNo&projectno=${projectNo}&userid=${yi}`,
      holding({
        listVUserRole: [
          { name: '甲', mobile: '13900000001', roleName: '系统管理员' },
          { name: '乙', mobile: '13900000002', roleName: '总经理/项目经理' },
        ],
      }),
    ],
    [`getPhoneListByProjectNo&projectno=${projectNo}&userid=${bing}`, stranger],
    [`addProject&projectname=三号楼&userid=${ding}`, done],
    [`addProject&projectname=&userid=${ding}`, refused('项目名称不能为空')],
    [
      `getProjectListByUserId&userid=${ding}`,
      holding({
        listProject: [expect.anything(), { projectNo: expect.any(String), projectName: '三号楼' }],
        listVUserRole: [expect.anything(), { name: '丁', roleName: '系统管理员', roleId: 14 }],
      }),
    ],
    ['addFeedBack&content=很好&images=&mobile=13900000001', done],

    // Records, newest first
    [`addTask&type=安全&projectno=${projectNo}&mobile=13900000002&${newTask}`, done],
    [`addTask&type=安全&projectno=${projectNo}&mobile=13900000003&${newTask}`, stranger],
    [`editTask&${editing}=${task}&${newTask}`, done],
    [
      `getTaskList&type=安全&${list}=2`,
      listing(5, { ...aTask, id: anId, ...byYi }, { ...aTask, id: task, ...byJia }),
    ],
    [`getTaskList&type=进度&${list}=7`, listing(0)],
    [`getTaskList&type=其他&${list}=7`, refused('未知的记录类型：其他')],

    [`getCapitalTotalMoney&projectno=${projectNo}`, holding({ money: -1500.2 })],
    [`addCapitalTask&projectno=${projectNo}&mobile=13900000001&${newCapital}`, done],
    [`addCapitalTask&projectno=${projectNo}&mobile=13900000001&${newCapital}万`, refused('金额格式有误')],
    [`editCapital&images=&${editing}=${capital}&${newCapital}`, done],
    [
      `getCapitalListByProjectNo&${list}=5`,
      listing(
        1,
        { ...aSum, id: anId, ...byJia },
        { ...aSum, id: capital, ...byJia },
        { ...aSum, id: anId, title: '收', content: '子公司', money: '+0.1', remark: '', ...byJia },
      ),
    ],
    [`getCapitalTotalMoney&projectno=${projectNo}`, holding({ money: 3000.1 })],

    [`addCostTask&projectno=${projectNo}&mobile=13900000002&${newCost}`, done],
    [`editCost&${editing}=${cost}&planedoney=4&${newCost}`, done],
    [`editCost&${editing}=${cost - 1}&planedoney=4&${newCost}`, refused('只能修改自己上传的记录')],
    [
      `getCostListByProjectNo&${list}=2`,
      listing(
        2,
        { ...aCost, id: anId, planedMoney: '', ...byYi },
        { ...aCost, id: cost, planedMoney: '4', ...byJia },
      ),
    ],

    [
      `getContractByProjectNo&${list}=9999`,
      listing(1, { file: `${address()}/static/合同.docx`, name: '甲' }),
    ],
    [`getDrawingByProjectNo&${list}=9999`, listing(1, { file: 'http://elsewhere/图.pdf', name: '乙' })],

    [`addSupplier&projectno=${projectNo}&userid=${jia}&name=木厂&linkman=辛&mobile=456`, done],
    [
      `addSupplier&projectno=${projectNo}&userid=${jia}&name=&linkman=辛&mobile=456`,
      refused('供应商名称不能为空'),
    ],
    [
      `modifySupplier&projectno=${projectNo}&userid=${jia}&id=${supplier}&name=铁厂&linkman=壬&mobile=789`,
      done,
    ],
    [
      `getSupplierListByProjectNo&${list}=7`,
      listing(
        1,
        { id: anId, name: '木厂', linkMan: '辛', mobile: '456' },
        { id: supplier, name: '铁厂', linkMan: '壬', mobile: '789' },
      ),
    ],
    [
      `addPromise&projectno=${projectNo}&userid=${yi}&supplierid=${supplier}&title=槽钢&content=差&starttime=s`,
      done,
    ],
    [`editPromise&${editing}=${commitment}&title=角钢&content=中&starttime=t`, done],
    [
      `getPromise&projectno=${projectNo}&supplierid=${supplier}`,
      holding({
        dataList: [
          { id: anId, title: '槽钢', content: '差', startTime: 's', ...byYi },
          { id: commitment, title: '角钢', content: '中', startTime: 't', ...byJia },
        ],
      }),
    ],
    [`getPromise&projectno=${other.projectNo}&supplierid=${supplier}`, refused('供应商不存在')],
  ]

  // No file is found for this path, hence the size 0.0. The nickname `n` was set by a row of
  // `user`, and 丙 is refused because a row of `functions` removed him.
  const model: Row[] = [
    [
      `getModelList&mobile=13900000001&projectno=${projectNo}`,
      holding({
        modelList: [
          {
            id: anId,
            path: 'models/none.vkt',
            modelname: '主楼',
            modelsize: '0.0',
            nickname: 'n',
            createtime: '2017-07-05 09:03',
          },
        ],
      }),
    ],
    [`getModelList&mobile=13900000003&projectno=${projectNo}`, stranger],
  ]

  // The order of the tables matters, and so does waiting for each reply, since rows rely on what
  // earlier ones changed.
  for (const [path, rows] of Object.entries({ user, functions, model })) {
    // A soft check lets the remaining rows run after a failure, and the query tells which row it
    // was.
    for (const [query, reply] of rows) expect.soft(await ask(`${path}?action=${query}`), query).toEqual(reply)
  }
  // Fails when the app gains an action that no row tries, and also when a row tries one that the
  // app does not list. The set is needed because most actions are tried more than once.
  const tried = [user, functions, model].flat().map(([query]) => query.split('&')[0])
  expect([...new Set(tried)].sort()).toEqual(Object.keys(actions).sort())
})
