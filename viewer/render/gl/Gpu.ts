/*
 * Builds all the helpers that draw on one WebGL context and leads each draw through them. They
 * share one device, one record of the context's state and one view, so what one helper sets is
 * known to the next. A draw brings the view and the lighting up to date, then hands a batch or a
 * scene to its own drawer; both drawers work with the same surfaces. Programs can also be started
 * before anything is drawn with them.
 */
import type { Camera, Object3D } from '../../foundation/three'
import { RenderBatch } from '../../scene/RenderBatch'
import type { ViewerMaterial } from '../ViewerMaterial'
import { AttributeLocations } from './AttributeLocations'
import { Batches } from './Batches'
import { Device } from './Device'
import { GeometryBuffers } from './GeometryBuffers'
import { GlState } from './GlState'
import type { Illumination } from './Illumination'
import { Objects } from './Objects'
import { Programs } from './Programs'
import { isPlain } from './paints'
import { SceneObjects } from './SceneObjects'
import { Surfaces } from './Surfaces'
import { Targets } from './Targets'
import { Textures } from './Textures'
import { View } from './View'

/**
 * All that exists on one context. When the context is lost, this goes as a whole, and a new one makes each object
 * again when it is next drawn.
 */
export class Gpu {
  readonly device: Device
  readonly state: GlState
  readonly geometries: GeometryBuffers
  readonly textures: Textures
  readonly targets: Targets
  readonly programs: Programs
  private readonly view = new View()
  private readonly surfaces: Surfaces
  private readonly scene: SceneObjects
  readonly batches: Batches

  constructor(gl: WebGL2RenderingContext, precision?: 'highp' | 'mediump' | 'lowp') {
    const { view } = this
    this.device = new Device(gl, precision)
    this.state = new GlState(gl)
    // Shared by programs and buffers: a kept vertex array is filed by its channel of texture
    // coordinates, not by program, so its locations must suit whichever program draws with it.
    const locations = new AttributeLocations(gl)
    this.geometries = new GeometryBuffers(this.device, this.state, locations)
    this.textures = new Textures(this.device, this.state)
    this.targets = new Targets(this.device, this.state)
    this.programs = new Programs(this.device, locations)
    this.surfaces = new Surfaces(gl, this.state, view, this.programs, this.textures, this.targets)
    const objects = new Objects(gl, this.state, view, this.geometries)
    this.scene = new SceneObjects(gl, view, objects, this.surfaces, this.geometries)
    const { device, state } = this
    this.batches = new Batches({ device, state, view, objects }, locations, this.surfaces)
  }

  /**
   * For materials that will be drawn on parts of models, or else on single objects with normals. Answers one for each
   * program that wasn't there.
   */
  startPrograms(
    materials: Iterable<ViewerMaterial>,
    onParts: boolean,
    illumination: Illumination,
    isExtra: boolean,
  ): ViewerMaterial[] {
    const normals = onParts ? 'packed' : 'vector'
    const hasParts = onParts && this.device.isWebGL2
    // The filter is run for its side effect too: `start` is called for each material, and those
    // whose program is new are kept.
    return [...materials].filter((material) => {
      const cutplanes = material.cutplanes?.length ?? 0
      const hasPaints = hasParts && isPlain(material)
      const variant = { normals, hasParts, hasPaints, cutplanes, illumination } as const
      return this.programs.start(material, variant, isExtra).isNew
    })
  }

  draw(what: Object3D | RenderBatch, camera: Camera, illumination: Illumination): void {
    // Must come first: objects are placed with the view's camera matrix and projection.
    this.view.update(camera)
    this.surfaces.begin(illumination)
    if (what instanceof RenderBatch) this.batches.draw(what)
    else this.scene.drawScene(what)
    // Otherwise an index buffer bound later would replace the one in the last mesh's vertex array.
    this.state.bindVertexArray(null)
  }
}
