import { addProject } from '../sketch'
import type { Store } from '../store'
import { school, techPark } from './otherProjects'
import { riverside } from './riverside'
import { sketchOf } from './tables'

/** Works in every sample project, each time under another role. */
export const DEMO = { mobile: '14012345678', password: 'pellaro' }

/** The app shows the last one first. */
export const PROJECTS = [school, techPark, riverside]

export function seed(store: Store): void {
  store.change((data) => {
    for (const project of PROJECTS) addProject(data, sketchOf(project))
  })
}
