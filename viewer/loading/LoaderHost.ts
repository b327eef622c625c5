import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { Matrix4 } from '../foundation/three'
import type { DrawingData } from '../scene/DrawingData'
import type { MeshInfo } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { PackageData } from '../scene/PackageData'
import type { RenderModel } from '../scene/RenderModel'
import type { LineMaterialOptions } from '../shared/drawing'

/** What a loader needs of the viewer that it loads for. */
export interface LoaderHost {
  /** The public viewer, on which events are fired. */
  api: EventDispatcher
  /** The model that is shown already. */
  model: RenderModel | null
  matman(): MaterialSource
  /** Finds the material of a mesh; `materialId` is a key of the package's materials. */
  setupMesh(model: RenderModel, geometry: JovBufferGeometry, materialId: string, matrix?: Matrix4): MeshInfo
  /** Finds the material that draws the lines of a drawing's mesh. */
  setupDrawingMesh(model: RenderModel, geometry: JovBufferGeometry, options: LineMaterialOptions): MeshInfo
  signalProgress(percent: number, message?: string): void
  drawMissing(): void
  /** Draws the whole picture anew. */
  redraw(): void
  /** What lies behind a drawing without paper, `bgColor` of its record, has become known. */
  showBackground(drawing: DrawingData): void
  onLoadComplete(model: RenderModel): void
}

export interface MaterialSource {
  /** Links what nearly every building is drawn with. */
  prepareUsual(): void
  /** Answers how many materials it made. */
  convertMaterials(data: PackageData): number
  loadTextures(data: PackageData): void
  hasOmbrel: boolean
}
