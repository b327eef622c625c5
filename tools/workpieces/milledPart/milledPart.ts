/*
 * Builds the model tree of a milled plate: the finished solid first, then a plan whose setup holds
 * the raw stock and the operations. Nodes hang together by the ids that `add` returns, so a parent
 * has to be added before its children. Cutters and tool paths come from their own modules and meet
 * in `operation`, which stands each cutter where its path starts. `describe` then turns the tree
 * into the result, with a camera and the unit.
 */
import { view } from '../../buildings/Building'
import { type Flat, Solid } from '../../buildings/Solid'
import type { ModelDescription } from '../../modelFiles/model'
import type { Property } from '../../modelFiles/properties'
import type { Point } from '../../modelFiles/transforms'
import { type Piece, Workpiece } from '../Workpiece'
import { drill, endMill, faceMill } from './cutters'
import { edges, lines } from './outlines'
import { PLATE, plate, plateEdges } from './plate'
import { clearing, drilling, facing, type ToolPath } from './toolPaths'

const MILLED = { color: [0.4, 0.41, 0.43], specular: [0.12, 0.12, 0.12], glossiness: 25 } as const
const RAW = { color: [0.3, 0.5, 0.72], specular: [0, 0, 0], glossiness: 5, opacity: 0.14 } as const
const EDGES = { color: [0.12, 0.14, 0.17] } as const
/** Millimetres of raw metal around the plate. */
const OVERSIZE = 4

type Role = 'Setup' | 'Operation' | 'Tool' | 'Stock' | 'Folder'

/** A plate with a pocket and holes, and the plan by which it is milled. In millimetres. */
export function milledPart(): ModelDescription {
  const workpiece = new Workpiece('铣削件 Milled part')
  workpiece.add('底板 Base plate', {
    pieces: [
      { material: MILLED, solid: plate() },
      { material: EDGES, solid: plateEdges() },
    ],
  })

  const plan = workpiece.add('加工方案 Machining plan')
  const setup = workpiece.add('装夹 1 Setup 1', { parent: plan, properties: [role('Setup')] })
  workpiece.add('毛坯 Stock', { parent: setup, pieces: stock(), properties: [role('Stock')] })

  // Adds an operation with its tool and path beneath it. The tool stands at the path's first
  // cutting point, not at the raised entry above it: for drilling that is [-65, -35, 24].
  const operation = (parent: number, name: string, tool: string, cutter: Piece[], path: ToolPath) => {
    const node = workpiece.add(name, { parent, properties: [role('Operation')] })
    workpiece.add(tool, { parent: node, pieces: placed(cutter, path.start), properties: [role('Tool')] })
    workpiece.add('刀具路径 Tool path', { parent: node, pieces: path.pieces })
  }
  // Cutter and path take the same radius, half the diameter in the name; change all three
  // together.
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

/**
 * With the present plate the block spans ±84 by ±54 and runs from -2 to 28, so only half the
 * oversize lies below.
 */
function stock(): Piece[] {
  const [x, y] = [PLATE.width / 2 + OVERSIZE, PLATE.depth / 2 + OVERSIZE]
  const [from, to] = [-OVERSIZE / 2, PLATE.height + OVERSIZE]
  const ring: Flat[] = [
    [-x, -y],
    [x, -y],
    [x, y],
    [-x, y],
  ]
  // `edges` closes the rings at bottom and top, but `lines` leaves ways open, so each upright is
  // just two points.
  const upright = ring.map((corner): Point[] => [
    [...corner, from],
    [...corner, to],
  ])
  return [
    { material: RAW, solid: new Solid().box([-x, -y, from], [x, y, to]) },
    { material: EDGES, solid: edges([from, to].map((height) => ({ ring, height }))) },
    { material: EDGES, solid: lines(upright) },
  ]
}

/**
 * Copies each piece, so the cutter's own pieces stay unplaced.
 */
function placed(pieces: Piece[], at: Point): Piece[] {
  return pieces.map((piece) => ({ ...piece, place: { at } }))
}
