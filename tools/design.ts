import { STAIRCASE } from './drawings/officePlan/officePlan'

/** In metres, z up. The street lies south of the building, whose first axes cross in the origin. */
const VIEWS = [
  { guid: 'street', name: 'From the street', eye: [-24, -42, 2], target: [18, 8, 15] },
  { guid: 'entrance', name: 'Entrance', eye: [15, -10, 2.2], target: [22, 0, 2.6] },
  { guid: 'roof', name: 'Roof', eye: [56, -18, 62], target: [22, 9, 30] },
]

/** The manifest of a design, as a translator would write it: the office block and its floor plan. */
export function officeDesign(fileOf: (id: string) => string): object {
  const file = (id: string, kind: string) => ({
    type: 'resource',
    mime: `application/kelvoran-${kind}`,
    urn: `$file$/${fileOf(id)}`,
  })
  const building = {
    guid: 'office',
    type: 'geometry',
    role: '3d',
    name: 'Office block',
    useAsDefault: true,
    properties: [{ _UnitLinear: 'm' }],
    children: [
      ...VIEWS.map(({ eye, target, ...view }) => ({
        ...view,
        type: 'view',
        role: '3d',
        // Up, aspect, vertical angle in radians, no orthographic height, in perspective.
        camera: [...eye, ...target, 0, 0, 1, 1, 0.8, 0, 0],
      })),
      file('office', 'vkt'),
    ],
  }
  const { name, corners } = STAIRCASE
  const plan = {
    guid: 'plan',
    type: 'geometry',
    role: '2d',
    name: 'Floor plan',
    children: [
      { guid: 'staircase', type: 'view', role: '2d', name, viewbox: corners.flat() },
      file('plan', 'q2d'),
    ],
  }
  const models = { type: 'folder', role: 'viewable', guid: 'models', children: [building, plan] }
  return { guid: 'design', type: 'design', name: 'Office', children: [models] }
}
