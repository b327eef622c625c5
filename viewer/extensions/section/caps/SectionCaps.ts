import type { Viewer3D } from '../../../core/Viewer3D'
import {
  Box3,
  type BufferGeometry,
  type Color,
  Group,
  type Matrix4,
  Mesh,
  Plane,
} from '../../../foundation/three'
import type { PhongMaterial } from '../../../render/PhongMaterial'
import type { ViewerMaterial } from '../../../render/ViewerMaterial'
import type { FragmentMesh } from '../../../scene/FragmentList'
import type { JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import { CapMaterials } from './CapMaterials'
import { ContourSet } from './ContourSet'
import { capGeometry, type Outline, outlineGeometries } from './capGeometry'
import { type CrossedObject, crossedObjects } from './crossedObjects'
import type { Edge } from './Edge'
import {
  convertToPlaneCoords,
  intersectBoxPlane,
  intersectMeshPlane,
  makePlaneBasis,
  raisePlane,
} from './intersector'
import { TriangulatedSurface } from './TriangulatedSurface'

/** Before the surfaces that close the cut, which lie before the model. */
const IN_FRONT = { polygonOffset: true, polygonOffsetFactor: -2, polygonOffsetUnits: -2 }

const raised = new Plane()
const box = new Box3()

/** Closes the cut of one plane, a few objects a frame, the largest first. */
export class SectionCaps {
  private readonly plane = new Plane()
  private toPlane!: Matrix4
  private fromPlane!: Matrix4
  /** The next one is the last. */
  private waiting: CrossedObject[] = []
  private readonly materials: CapMaterials
  private readonly section = Object.assign(new Group(), { name: 'section' })
  private readonly caps = new Group()
  private readonly outlines = new Group()

  constructor(private readonly viewer: Viewer3D) {
    this.materials = new CapMaterials(viewer.impl)
    this.section.add(this.caps, this.outlines)
  }

  /** Removes all caps, asks for a new picture if there were any, and begins anew. */
  restart(plane: Plane): void {
    this.remove()
    this.materials.refresh()
    this.plane.copy(plane)
    this.toPlane = makePlaneBasis(plane)
    this.fromPlane = this.toPlane.clone().invert()
    this.waiting = crossedObjects(this.viewer.impl.modelQueue().getModels(), plane)
  }

  /** Goes on for about `ms` milliseconds. True when caps were added. */
  work(ms: number): boolean {
    const end = performance.now() + ms
    const outlines: Outline[] = []
    while (performance.now() < end) {
      const object = this.waiting.pop()
      if (!object) break
      const outline = this.close(object)
      if (outline) outlines.push(outline)
    }
    if (outlines.length === 0) return false
    this.addOutlines(outlines)
    this.viewer.impl.sceneAfter.add(this.section)
    return true
  }

  /** Removes and releases everything. */
  clear(): void {
    this.remove()
    this.materials.clear()
  }

  private remove(): void {
    this.waiting = []
    if (!this.section.parent) return
    for (const group of [this.caps, this.outlines]) {
      for (const { geometry } of group.children as Mesh[]) geometry.dispose()
      group.clear()
    }
    this.section.removeFromParent()
    this.viewer.impl.redraw()
  }

  /** Answers the lines around the cap; nothing when the object is not cut. */
  private close({ model, dbId, fragIds }: CrossedObject): Outline | undefined {
    const frags = model.getFragmentList()
    const edges: Edge[] = []
    let material: PhongMaterial | undefined
    for (const fragId of fragIds) {
      const mesh = frags.getVizmesh(fragId)
      if (!mesh || !canBeCut(mesh)) continue
      const known = edges.length
      frags.getWorldBounds(fragId, box)
      raisePlane(this.plane, box, raised)
      if (intersectBoxPlane(raised, box)) intersectMeshPlane(raised, mesh, edges)
      if (edges.length > known) material = mesh.material as unknown as PhongMaterial
    }
    if (!material) return undefined

    const extent = new Box3()
    convertToPlaneCoords(this.toPlane, edges, extent)
    const set = new ContourSet(edges, extent)
    set.snapEdges()
    set.sanitizeEdges()
    set.stitchContours()
    const surface = new TriangulatedSurface(set)
    if (surface.indices.length > 0) {
      const cap = this.place(capGeometry(surface), this.materials.of(material))
      this.caps.add(Object.assign(cap, { dbId, model }))
    }
    return { set, color: outlineColor(material), dbId }
  }

  private addOutlines(outlines: readonly Outline[]): void {
    const materials = this.viewer.impl.matman()
    const key = materials.create2DMaterial(null, { skipEllipticals: true, skipCircles: true })
    const material = Object.assign(materials.findMaterial(null, key), IN_FRONT, { depthTest: true })
    for (const geometry of outlineGeometries(outlines)) this.outlines.add(this.place(geometry, material))
  }

  /** Geometries are in the coordinates of the plane. */
  private place(geometry: JovBufferGeometry, material: ViewerMaterial): Mesh {
    const mesh = new Mesh(geometry as unknown as BufferGeometry, material)
    mesh.matrixAutoUpdate = mesh.matrixWorldAutoUpdate = false
    mesh.matrix.copy(this.fromPlane)
    mesh.matrixWorld.copy(this.fromPlane)
    return mesh
  }
}

/** Lines have no inside, and some materials of the viewer's own stay whole. */
function canBeCut({ geometry, material }: FragmentMesh): boolean {
  const { isLines, is2d } = geometry as unknown as JovBufferGeometry
  return !isLines && !is2d && Boolean((material as unknown as ViewerMaterial).cutplanes)
}

/** A dark shade of the object's own, as 0xAABBGGRR. */
function outlineColor({ color }: { color?: Color }): number {
  const shade = (channel = 1) => Math.floor(channel * 0.25 * 255.5)
  return (0xff000000 | (shade(color?.b) << 16) | (shade(color?.g) << 8) | shade(color?.r)) >>> 0
}
