/*
 * Times how snapping to a flat face and searching between two curved ones grow with the number of
 * triangles. Both benches build on the same grid: the first wraps it as the mesh of a bare model
 * and casts rays at it, the second spreads it into lists of corners for two trees. The reported
 * figures are ratios of two timings from the same run, which depend less on the machine than
 * seconds would.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import type { HitRecord } from '../../engine/Picking'
import { type Box3, Matrix4, Vector3 } from '../../foundation/three'
import type { FragmentMesh } from '../../scene/FragmentMesh'
import { PickRay } from '../../scene/PickRay'
import type { RenderModel } from '../../scene/RenderModel'
import { type RayHit, VBIntersector } from '../../scene/VBIntersector'
import { BuildingSnaps } from './BuildingSnaps'
import { nearestOfTrees, PieceTree } from './PieceTree'

/** A bumpy or flat square of 10 m with two triangles in each of its fields. */
function square(fields: number, height: (x: number, y: number) => number) {
  const line = fields + 1
  const vb = new Float32Array(line * line * 3)
  for (let i = 0; i < line * line; i++) {
    const [x, y] = [i % line, Math.floor(i / line)].map((place) => (10 * place) / fields)
    vb.set([x, y, height(x, y)], 3 * i)
  }
  const corners = Array.from({ length: fields * fields }, (_, field) => {
    // The field's corner with the lowest x and y. With 2 fields a side a line has 3 vertices, so
    // field 3 starts at vertex 4 and gives the triangles 4, 5, 7 and 5, 8, 7.
    const a = Math.floor(field / fields) * line + (field % fields)
    return [a, a + 1, a + line, a + 1, a + line + 1, a + line]
  })
  return { vb, vbstride: 3, ib: Uint32Array.from(corners.flat()), offsets: null, attributes: {} }
}

/** A model of one flat mesh, and the pointer's way over it. */
function flatModel(fields: number) {
  const geometry = square(fields, () => 0)
  const mesh = { geometry, matrixWorld: new Matrix4(), fragId: 0, dbId: 1 } as unknown as FragmentMesh
  const model = {
    getUnitScale: () => 1,
    hasTopology: () => false,
    getFragmentList: () => ({ getVizmesh: () => mesh, getWorldBounds: (_: number, box: Box3) => box }),
  } as unknown as RenderModel
  const hit = (move: number): HitRecord => {
    const ray = new PickRay()
    ray.set(new Vector3(3 + move / 100, 4, 5), new Vector3(0, 0, -1))
    const hits: RayHit[] = []
    VBIntersector.rayCast(mesh, ray, hits)
    return { ...hits[0], intersectPoint: hits[0].point, model }
  }
  return { hit }
}

test('a flat face of many triangles', () => {
  const firstMove = (fields: number) => {
    // Each time onto another mesh: what is known of one stays.
    const hits = Array.from({ length: 12 }, () => flatModel(fields).hit(0))
    // The length is read before the first pop, so it is 12; a thirteenth run would find no hit
    // left.
    return fastest(() => new BuildingSnaps().find(hits.pop() as HitRecord, 0.01), hits.length)
  }
  figure('first move onto a face of 20,000 triangles ÷ 5,000', firstMove(100) / firstMove(50), 8)

  const { hit } = flatModel(100)
  const snaps = new BuildingSnaps()
  snaps.find(hit(0), 0.01)
  const moves = Array.from({ length: 100 }, (_, move) => move)
  // Both timings contain the ray casts, so a ratio of 2 means that snapping takes as long as the
  // cast itself.
  const casting = fastest(() => moves.forEach((move) => void hit(move)))
  const snapping = fastest(() => moves.forEach((move) => void snaps.find(hit(move), 0.01)))
  figure('further moves on it ÷ their ray casts alone', snapping / casting, 2)
})

test('the distance of two curved faces', () => {
  const surface = (fields: number, level: number) => {
    const { vb, ib } = square(fields, (x, y) => level + Math.sin(x) * Math.cos(1.3 * y))
    return Array.from(ib, (vertex) => new Vector3().fromArray(vb, 3 * vertex))
  }
  const search = (fields: number) => {
    const [low, high] = [surface(fields, 0), surface(fields, 3)]
    // Building the trees is part of the time. From 35 to 70 fields the triangles grow from 2,450
    // to 9,800, and comparing every pair would take 16 times as long.
    return fastest(() => nearestOfTrees(new PieceTree(low, 3), new PieceTree(high, 3)))
  }
  figure('two curved faces with four times the triangles ÷ before', search(70) / search(35), 8)
})
