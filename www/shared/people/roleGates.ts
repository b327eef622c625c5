import aq from '../../img/tiles/aq.svg'
import cb from '../../img/tiles/cb.svg'
import gy from '../../img/tiles/gy.svg'
import ht from '../../img/tiles/ht.svg'
import jd from '../../img/tiles/jd.svg'
import tz from '../../img/tiles/tz.svg'
import wz from '../../img/tiles/wz.svg'
import zj from '../../img/tiles/zj.svg'
import zl from '../../img/tiles/zl.svg'

/** The functions of the home grid, and who may open them. */

export const ADMINISTRATOR = '系统管理员'

/** Roles that may open everything. */
const LEADERS = [ADMINISTRATOR, '总经理/项目经理', '办公室主任', '商务经理']

export interface Tile {
  id: string
  picture: string
  /** Also the record kind that the page gets as `type`. */
  label: string
  page: string
  hasType?: boolean
  mayOpen?: (roleName: string | undefined) => boolean
  refusal?: string
}

const only = (roles: string[]) => (roleName: string | undefined) => roles.includes(roleName ?? '')

export const tiles: Tile[] = [
  { id: 'jd', picture: jd, label: '进度', page: 'view/cyPage', hasType: true },
  { id: 'aq', picture: aq, label: '安全', page: 'view/cyPage', hasType: true },
  { id: 'zl', picture: zl, label: '质量', page: 'view/cyPage', hasType: true },
  { id: 'wz', picture: wz, label: '物资', page: 'view/cyPage', hasType: true },
  {
    id: 'ht',
    picture: ht,
    label: '合同',
    page: 'view/contract',
    hasType: true,
    mayOpen: only([...LEADERS, '预算员', '物资经理', '总工程师']),
    refusal: '您没用权限访问此内容',
  },
  { id: 'zj', picture: zj, label: '资金', page: 'view/capital', mayOpen: only(LEADERS) },
  { id: 'cb', picture: cb, label: '成本', page: 'view/cost', mayOpen: only([...LEADERS, '预算员']) },
  { id: 'tz', picture: tz, label: '图纸', page: 'view/blueprint' },
  {
    id: 'gy',
    picture: gy,
    label: '供应商',
    page: 'view/supplier',
    hasType: true,
    mayOpen: (roleName) => roleName !== '资料员',
  },
]

/** Why a role may not open a tile. Nothing when it may. */
export function refusal(tile: Tile, roleName: string | undefined): string | undefined {
  if (!tile.mayOpen || tile.mayOpen(roleName)) return undefined
  return tile.refusal ?? '您没有权限访问此内容'
}
