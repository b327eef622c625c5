/*
 * Renders the office block from outside. Site, lobby, office floors and roof are each built into a
 * record of their own, lifted to their height and broken into coloured triangles, which gather in
 * one scene. The scene is photographed once, after the last part has been added.
 */
import { photograph, type Shot } from '../../../outside/seed/photograph'
import { cross, minus, unit } from '../../../outside/seed/points'
import { type Color, Scene } from '../../../outside/seed/Scene'
import type { KindName } from '../../buildings/kinds'
import { MATERIALS, type MaterialName } from '../../buildings/materials'
import { addLobby } from '../../buildings/office/lobby'
import { addOfficeFloor } from '../../buildings/office/officeFloor'
import { FLOOR_HEIGHT, GROUND, LOBBY_HEIGHT, OFFICE_FLOORS } from '../../buildings/office/plan'
import { addOfficeRoof } from '../../buildings/office/roof'
import { addSite } from '../../buildings/office/site'
import { isLineSet } from '../../modelFiles/meshes'
import { combine } from '../../modelFiles/transforms'
import { FloorRecord, meshOf, standOf } from '../FloorRecord'
import { placed } from '../section'

const OUTSIDE: KindName[] = [
  'ground',
  'paving',
  'road',
  'car',
  'tree',
  'hedge',
  'exteriorWall',
  'window',
  'glassPanel',
  'glassDoor',
  'mullion',
  'spandrel',
  'slab',
  'column',
  'canopy',
  'parapet',
  'airUnit',
  'solarPanel',
]

/** What textures look like from afar. */
const FROM_AFAR: { [Name in MaterialName]?: Color } = {
  brick: [0.6, 0.33, 0.25],
  grass: [0.42, 0.56, 0.28],
  paving: [0.72, 0.71, 0.69],
}

/** The office block as a PNG, twice as wide as high. */
export function drawPerspective(): Uint8Array {
  const scene = new Scene()
  const addFaces = (elevation: number, build: (floor: FloorRecord) => void) => {
    // A fresh record for each part, because the builders know nothing of the elevation and it is
    // added below. The list of objects is thrown away, as a picture needs no properties.
    const floor = new FloorRecord(new Set(OUTSIDE), [])
    build(floor)
    for (const element of floor.elements) {
      // Places nest: the piece within its element, the element within its storey, the storey at
      // its elevation.
      const stand = combine({ at: [0, 0, elevation] }, standOf(element))
      for (const piece of element.pieces) {
        const mesh = meshOf(piece)
        // Lines have no triangles and so no face to colour.
        if (isLineSet(mesh)) continue
        const color = FROM_AFAR[piece.material] ?? MATERIALS[piece.material].color
        // Corners are moved once and then shared by the triangles through their indices.
        const points = placed(mesh.positions, combine(stand, piece.place ?? {}))
        for (let i = 0; i < mesh.indices.length; i += 3) {
          const corners = [0, 1, 2].map((corner) => points[mesh.indices[i + corner]])
          // The order of the corners decides which way the face looks: (0,0,0), (1,0,0), (0,1,0)
          // gives a normal straight up.
          const normal = unit(cross(minus(corners[1], corners[0]), minus(corners[2], corners[0])))
          scene.faces.push({ corners, normal, color })
        }
      }
    }
  }
  addFaces(0, addSite)
  addFaces(GROUND, addLobby)
  for (let level = 1; level <= OFFICE_FLOORS; level++) {
    // Level 1 rests on the lobby, so it adds no floor height, and level 3 adds two. The roof takes
    // the height that one more level would have.
    const elevation = GROUND + LOBBY_HEIGHT + (level - 1) * FLOOR_HEIGHT
    addFaces(elevation, (floor) => addOfficeFloor(floor, level))
  }
  addFaces(GROUND + LOBBY_HEIGHT + OFFICE_FLOORS * FLOOR_HEIGHT, addOfficeRoof)
  // The eye is beyond the south-western corner, 17 up, and looks slightly down to 14.5.
  const shot = {
    eye: [-24, -62, 17],
    lookAt: [23, 6, 14.5],
    opening: 0.62,
    ground: FROM_AFAR.grass,
  } satisfies Shot
  return photograph(scene, shot, 1024, 512)
}
