/*
 * Walks a tree of objects, sorts the visible meshes and lines into an opaque and a transparent
 * list, and hands each with its material to `Surfaces`. That chooses the program and calls back
 * `draw` for each pass it makes, which sends the geometry on to `Objects`. The current object, its
 * geometry and its normals pass between the two through fields, so they must be set before
 * `surfaces.draw`.
 */
import type { BufferGeometry, Line, Mesh, Object3D, Scene } from '../../foundation/three'
import { type DrawRange, JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { RenderModel } from '../../scene/RenderModel'
import type { ViewerMaterial } from '../ViewerMaterial'
import { chooseMaterial } from './chooseMaterial'
import type { GeometryBuffers } from './GeometryBuffers'
import { normalsOf } from './normalsOf'
import type { Objects } from './Objects'
import type { Normals } from './programHeaders'
import type { Pass, Shape, Surfaces } from './Surfaces'
import { adaptGeometry } from './stockGeometry'
import type { View } from './View'

/**
 * Meshes and lines of the 3D library. One that stands for an object of a model has its id, and may be a part of its
 * geometry.
 */
type Drawn = (Mesh | Line) & { dbId?: number; model?: RenderModel; range?: DrawRange }

/** Draws the objects of a scene in its order, opaque ones first. */
export class SceneObjects implements Shape {
  normals: Normals = 'none'
  readonly hasParts = false
  /**
   * Empty, so `Surfaces` takes the one material it is given and sends no paints.
   */
  readonly paints = []
  private readonly opaque: Drawn[] = []
  private readonly transparent: Drawn[] = []
  private object!: Drawn
  private geometry!: JovBufferGeometry

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly view: View,
    private readonly objects: Objects,
    private readonly surfaces: Surfaces,
    private readonly geometries: GeometryBuffers,
  ) {}

  drawScene(scene: Object3D): void {
    // A plain object has no such field and gives null, so any subtree can be drawn, not just a
    // scene.
    const override = ((scene as Scene).overrideMaterial ?? null) as ViewerMaterial | null
    this.opaque.length = this.transparent.length = 0
    this.collect(scene)
    // Within a list the order is that of the tree, not of distance: transparent objects that
    // overlap blend in that order.
    for (const list of [this.opaque, this.transparent]) {
      for (const object of list) {
        const material = chooseMaterial(object.material as ViewerMaterial, override)
        if (!material) continue
        this.object = object
        this.geometry = this.geometryOf(object)
        this.normals = normalsOf(this.geometry)
        this.surfaces.draw(material, this)
      }
    }
  }

  draw(pass: Pass): void {
    const { object } = this
    const { matrixWorld, dbId = 0, model, range } = object
    // Objects of a model get the number that `PartTable` writes for its parts too; others keep
    // their own, or 0.
    const id = model?.getFragmentList().idInPicture(dbId) ?? dbId
    this.objects.draw(pass, this.geometry, matrixWorld, id, 0, this.modeOf(object), range)
  }

  private modeOf(object: Drawn): number {
    const { gl } = this
    // Loops and segments are lines too in the 3D library, so the narrower kinds are told apart
    // after this.
    if (!('isLine' in object)) return gl.TRIANGLES
    if ('isLineLoop' in object) return gl.LINE_LOOP
    return 'isLineSegments' in object ? gl.LINES : gl.LINE_STRIP
  }

  private collect(object: Object3D): void {
    // Hides all descendants as well, while an object out of view is left out alone and its
    // children are still visited.
    if (!object.visible) return
    if (isDrawn(object) && this.isInView(object)) {
      const list = (object.material as ViewerMaterial | null)?.transparent ? this.transparent : this.opaque
      list.push(object)
    }
    for (const child of object.children) this.collect(child)
  }

  private isInView(object: Drawn): boolean {
    // Geometries of models keep no bounds: the model has culled them already.
    if (!object.frustumCulled || (object.geometry as unknown) instanceof JovBufferGeometry) return true
    return this.view.frustum.intersectsObject(object)
  }

  private geometryOf({ geometry }: Drawn): JovBufferGeometry {
    const drawn =
      (geometry as unknown) instanceof JovBufferGeometry
        ? (geometry as unknown as JovBufferGeometry)
        : adaptGeometry(geometry as BufferGeometry)
    this.geometries.releaseWith(drawn)
    return drawn
  }
}

function isDrawn(object: Object3D): object is Drawn {
  return 'isMesh' in object || 'isLine' in object
}
