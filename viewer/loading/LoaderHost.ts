import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { Matrix4 } from '../foundation/three'
import type { MeshInfo } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { PackageData } from '../scene/PackageData'
import type { RenderModel } from '../scene/RenderModel'

/** What a loader needs of the viewer that it loads for. */
export interface LoaderHost {
  /** The public viewer, on which events are fired. */
  api: EventDispatcher
  /** The model that is shown already. */
  model: RenderModel | null
  matman(): MaterialSource
  /** Finds the material of a mesh; `materialId` is a key of the package's materials. */
  setupMesh(model: RenderModel, geometry: JovBufferGeometry, materialId: string, matrix?: Matrix4): MeshInfo
  signalProgress(percent: number, message?: string): void
  drawMissing(): void
  onLoadComplete(model: RenderModel): void
}

export interface MaterialSource {
  /** Answers how many materials it made. */
  convertMaterials(data: PackageData): number
  loadTextures(data: PackageData): void
  hasOmbrel: boolean
}
