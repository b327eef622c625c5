import type { ModelDescription } from '../../../test/fixtures/model'
import type { Property } from '../../../test/fixtures/properties'
import type { Point } from '../../../test/fixtures/transforms'
import { view } from '../../buildings/Building'
import { MATERIALS } from '../../buildings/materials'
import { Solid } from '../../buildings/Solid'
import { type Piece, Workpiece } from '../Workpiece'
import { drill, endMill, faceMill } from './cutters'
import { PLATE, plate } from './plate'
import { clearing, drilling, facing, type ToolPath } from './toolPaths'

const RAW = { color: [0.45, 0.62, 0.8], specular: [0.2, 0.2, 0.2], glossiness: 20, opacity: 0.22 } as const
const RAW_EDGES = { color: [0.2, 0.32, 0.45] } as const
/** Millimetres of raw metal around the plate. */
const OVERSIZE = 4

type Role = 'Setup' | 'Operation' | 'Tool' | 'Stock' | 'Folder'

/** A plate with a pocket and holes, and the plan by which it is milled. In millimetres. */
export function milledPart(): ModelDescription {
  const workpiece = new Workpiece('铣削件 Milled part')
  workpiece.add('底板 Base plate', { pieces: [{ material: MATERIALS.aluminium, solid: plate() }] })

  const plan = workpiece.add('加工方案 Machining plan')
  const setup = workpiece.add('装夹 1 Setup 1', { parent: plan, properties: [role('Setup')] })
  workpiece.add('毛坯 Stock', { parent: setup, pieces: stock(), properties: [role('Stock')] })

  const operation = (parent: number, name: string, tool: string, cutter: Piece[], path: ToolPath) => {
    const node = workpiece.add(name, { parent, properties: [role('Operation')] })
    workpiece.add(tool, { parent: node, pieces: placed(cutter, path.start), properties: [role('Tool')] })
    workpiece.add('刀具路径 Tool path', { parent: node, pieces: path.pieces })
  }
  operation(setup, '面铣 Facing', '面铣刀 Face mill 50 mm', faceMill(25), facing(25))
  operation(setup, '型腔铣 Pocket clearing', '立铣刀 End mill 12 mm', endMill(6), clearing(6))
  const holes = workpiece.add('孔加工 Holes', { parent: setup, properties: [role('Folder')] })
  operation(holes, '钻孔 Drilling', '麻花钻 Drill 9 mm', drill(4.5), drilling())

  return workpiece.describe({
    cameras: [view([150, -230, 190], [0, 0, PLATE.height / 2])],
    metadata: { 'distance unit': { value: 'millimeter' } },
  })
}

/** Viewers know the roles of a machining plan by this name. */
function role(name: Role): Property {
  const displayName = '9429B915-D020-4CEB-971B-6ADD0A5D4BFA'
  return { name: 'camRole', displayName, value: `CAM_${name}`, hidden: true }
}

function stock(): Piece[] {
  const [x, y] = [PLATE.width / 2 + OVERSIZE, PLATE.depth / 2 + OVERSIZE]
  const [from, to] = [-OVERSIZE / 2, PLATE.height + OVERSIZE]
  const corners: [number, number][] = [
    [-x, -y],
    [x, -y],
    [x, y],
    [-x, y],
  ]
  const positions = [from, to].flatMap((z) => corners.flatMap((corner) => [...corner, z]))
  const polylines = [[0, 1, 2, 3, 0], [4, 5, 6, 7, 4], ...[0, 1, 2, 3].map((corner) => [corner, corner + 4])]
  return [
    { material: RAW, solid: new Solid().box([-x, -y, from], [x, y, to]) },
    { material: RAW_EDGES, solid: { positions, polylines } },
  ]
}

function placed(pieces: Piece[], at: Point): Piece[] {
  return pieces.map((piece) => ({ ...piece, place: { at } }))
}
