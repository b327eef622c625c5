/*
 * Turns the objects that a plane crosses into filled surfaces and outlines in the scene after the
 * model. `restart` fixes the plane and queues the objects; repeated calls of `work` then take them
 * from the end of the queue, cut and triangulate them in the plane's coordinates, and add one
 * batch of meshes per call. The batches pile up in two groups until the next `restart` or `clear`
 * removes them. Hatched materials are kept from cut to cut, geometries are not.
 */
import type { Viewer3D } from '../../../core/Viewer3D'
import { type BufferGeometry, Group, type Matrix4, Mesh, Plane } from '../../../foundation/three'
import type { PhongMaterial } from '../../../render/PhongMaterial'
import type { ViewerMaterial } from '../../../render/ViewerMaterial'
import type { FragmentMesh } from '../../../scene/FragmentMesh'
import type { JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import { CapBuffer } from './CapBuffer'
import { CapMaterials, TOP_LAYER } from './CapMaterials'
import { type CrossedObject, crossedObjects } from './crossedObjects'
import { cutObject } from './cutObject'
import { makePlaneBasis } from './intersector'
import { OutlineBuffer, outlineColor, outlineWidth } from './OutlineBuffer'
import { TriangulatedSurface } from './TriangulatedSurface'

/** The surface that closes one object, without its geometry. */
interface Cap extends Pick<FragmentMesh, 'dbId' | 'model' | 'range'> {
  material: ViewerMaterial
}

/** Closes the cut of one plane, a few objects a frame, the largest first. */
export class SectionCaps {
  private readonly plane = new Plane()
  /**
   * Both are set by `restart`. Until then nothing is waiting, so `work` returns before it reads
   * them.
   */
  private toPlane!: Matrix4
  private fromPlane!: Matrix4
  /** The last one comes next. */
  private waiting: CrossedObject[] = []
  private readonly materials: CapMaterials
  private lines: OutlineBuffer | undefined
  private readonly section = Object.assign(new Group(), { name: 'section' })
  private readonly caps = new Group()
  private readonly outlines = new Group()

  constructor(private readonly viewer: Viewer3D) {
    this.materials = new CapMaterials(viewer.engine)
    this.section.add(this.caps, this.outlines)
  }

  /** Before the first cut, or with it. */
  prepare(): void {
    this.materials.prepare(this.viewer.engine.modelQueue().getModels())
  }

  /** Removes all caps, asks for a new picture if there were any, and begins anew. */
  restart(plane: Plane): void {
    this.remove()
    this.prepare()
    // After `prepare`, so that materials made just now are brought up to date as well.
    this.materials.refresh()
    this.plane.copy(plane)
    this.toPlane = makePlaneBasis(plane)
    this.fromPlane = this.toPlane.clone().invert()
    this.waiting = crossedObjects(this.viewer.engine.modelQueue().getModels(), plane)
  }

  /** Goes on for about `ms` milliseconds. True when caps were added. */
  work(ms: number): boolean {
    if (this.waiting.length === 0) return false
    // The rest goes into their meshes.
    const end = performance.now() + 0.9 * ms
    this.lines ??= new OutlineBuffer()
    const { lines } = this
    const surfaces = new CapBuffer()
    const caps: Cap[] = []
    // At least one object is done however short the time, so the queue gets shorter with each
    // call. A `continue` still goes through the check of the clock.
    do {
      const object = this.waiting.pop() as CrossedObject
      const { dbId, model } = object
      const cut = cutObject(object, this.plane, this.toPlane)
      if (!cut) continue
      const surface = new TriangulatedSurface(cut.set)
      const color = outlineColor((cut.material as Partial<PhongMaterial>).color)
      // Before the check for triangles: a cut too thin to be filled still gets its outline.
      lines.add(cut.set, color, model.getFragmentList().idInPicture(dbId), outlineWidth(cut.set, surface))
      if (surface.indices.length === 0) continue
      caps.push({ dbId, model, range: surfaces.add(surface), material: this.materials.of(cut.material) })
    } while (this.waiting.length > 0 && performance.now() < end)
    const outlines = lines.takeGeometries()
    if (outlines.length === 0) return false
    this.show(surfaces.toGeometry(), caps, outlines)
    return true
  }

  /** Removes and releases everything. */
  clear(): void {
    this.remove()
    this.materials.clear()
    this.lines = undefined
  }

  private remove(): void {
    this.waiting = []
    // Without a parent nothing has been shown since the last removal, so there is nothing to
    // release or redraw.
    if (!this.section.parent) return
    for (const group of [this.caps, this.outlines]) {
      // The caps of one batch are ranges of a single geometry, which is to be released once.
      const geometries = new Set((group.children as Mesh[]).map(({ geometry }) => geometry))
      for (const geometry of geometries) geometry.dispose()
      group.clear()
    }
    this.section.removeFromParent()
    this.viewer.engine.redraw()
  }

  private show(surfaces: JovBufferGeometry, caps: Cap[], outlines: JovBufferGeometry[]): void {
    // The GPU changes its paint less often.
    caps.sort((a, b) => a.material.id - b.material.id)
    for (const { material, ...object } of caps) {
      this.caps.add(Object.assign(this.place(surfaces, material), object))
    }
    const lineMaterial = this.lineMaterial()
    for (const geometry of outlines) this.outlines.add(this.place(geometry, lineMaterial))
    this.viewer.engine.sceneAfter.add(this.section)
  }

  /**
   * Lines lie before every cap: their offset is -4 and -96 units, that of the foremost cap layer
   * -2.9375 and -94. The material belongs to the manager, so `clear` leaves it alone.
   */
  private lineMaterial(): ViewerMaterial {
    const materials = this.viewer.engine.matman()
    const key = materials.create2DMaterial(null, { skipEllipticals: true, skipCircles: true })
    return Object.assign(materials.findMaterial(null, key), TOP_LAYER, { depthTest: true })
  }

  /** Geometries are in the coordinates of the plane. */
  private place(geometry: JovBufferGeometry, material: ViewerMaterial): Mesh {
    const mesh = new Mesh(geometry as unknown as BufferGeometry, material)
    // Otherwise three.js would rebuild the matrices from position, rotation and scale, which are
    // never set here, and the mesh would leave the plane.
    mesh.matrixAutoUpdate = mesh.matrixWorldAutoUpdate = false
    mesh.matrix.copy(this.fromPlane)
    mesh.matrixWorld.copy(this.fromPlane)
    return mesh
  }
}
