import { addProject } from '../sketch'
import type { Store } from '../store'

/** Administrator of the largest project. */
export const DEMO = { mobile: '14012345678', password: 'pellaro' }

const DAY = 86_400_000

/** "YYYY-MM-DD HH:mm" so many days ago. */
export const daysAgo = (days: number, time: string) =>
  `${new Date(Date.now() - days * DAY).toLocaleDateString('sv')} ${time}`

export function seed(store: Store): void {
  addProject(store.data, {
    projectName: '滨江花园二期住宅楼',
    members: [
      { ...DEMO, name: '陈立新' },
      { mobile: '14012345601', name: '赵国强', roleId: 12 },
    ],
    tasks: Array.from({ length: 9 }, (_, i) => ({
      title: `3号楼${i + 1}层顶板混凝土浇筑`,
      content: '混凝土强度等级C30，泵送浇筑。',
      startTime: daysAgo(20 - i, '08:00'),
      endTime: daysAgo(20 - i, '18:00'),
    })),
    models: [
      { path: 'models/house.vkt', modelname: '样板房', createtime: daysAgo(20, '09:00') },
      { path: 'models/office.vkt', modelname: '综合办公楼', createtime: daysAgo(12, '15:30') },
      { path: 'models/tower.vkt', modelname: '塔楼', createtime: daysAgo(3, '10:20') },
    ],
  })
  store.save()
}
