export interface Role {
  /** Sent as `roleid`. */
  id: number
  label: string
  /** Stands in a member's row after a change, until the server's own name shows again. */
  written: string
}

const LABELS = [
  '施工员',
  '资料员',
  '物资经理',
  '材料员',
  '安全员',
  '安全总监',
  '商务经理',
  '预算员',
  '生产经理',
  '工程部经理',
  '总工程师',
  '总经理/项目经理',
  '管理员/办公室主任',
  '系统管理员',
]

export const roles: Role[] = LABELS.map((label, index) => ({
  id: index + 1,
  label,
  written: label.replace('/', '／'),
}))
