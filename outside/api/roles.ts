/** Role names by number. The app opens its functions by comparing these exact texts. */
export const ROLE_NAMES = new Map([
  [1, '施工员'],
  [2, '资料员'],
  [3, '物资经理'],
  [4, '材料员'],
  [5, '安全员'],
  [6, '安全总监'],
  [7, '商务经理'],
  [8, '预算员'],
  [9, '生产经理'],
  [10, '工程部经理'],
  [11, '总工程师'],
  [12, '总经理/项目经理'],
  [13, '办公室主任'],
  [14, '系统管理员'],
])

export const ADMINISTRATOR = 14
const DOCUMENT_CLERK = 2

/** Who may write what is not open to every member. */
export const MAY_WRITE = {
  capital: [7, 12, 13, ADMINISTRATOR],
  costs: [7, 8, 12, 13, ADMINISTRATOR],
  suppliers: [...ROLE_NAMES.keys()].filter((role) => role !== DOCUMENT_CLERK),
}
