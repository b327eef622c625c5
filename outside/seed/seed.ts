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
  for (const project of PROJECTS) addProject(store.data, sketchOf(project))
  store.save()
}
