import { type Box3, Vector3 } from '../foundation/three'
import { DefaultLightPreset2d } from '../materials/lightPresets'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { DrawingData } from '../scene/DrawingData'
import type { MeshInfo } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { RenderModel } from '../scene/RenderModel'
import type { LineMaterialOptions } from '../shared/drawing'
import type { ViewportPoint } from '../shared/screenSpaces'
import type { CameraDescription } from './fileViews'
import type { ModelKind } from './ModelKind'
import type { HitRecord } from './Picking'
import type { Viewer3DImpl } from './Viewer3DImpl'

/** Plans on a sheet. They are seen from above and never turned, and picked by the ids in the picture. */
export class Drawings implements ModelKind {
  constructor(private readonly engine: Viewer3DImpl) {}

  enter(model: RenderModel, isFirst: boolean): void {
    const { engine } = this
    const materials = engine.matman()
    const data = model.getData() as DrawingData
    materials.initLayersTexture(model)
    const { modelScale } = data
    const idMaterial = materials.findMaterial(data, materials.create2DMaterial(data, { modelScale }, true))
    engine.renderer().enter2DMode(idMaterial)
    if (isFirst) {
      engine.setLightPreset(DefaultLightPreset2d)
      if (data.hidePaper) this.showBackground(data)
    }
    engine.api.navigation.setIs2D(isFirst)
  }

  light(): void {}

  setupMesh(model: RenderModel, geometry: JovBufferGeometry, options: LineMaterialOptions): MeshInfo {
    const materials = this.engine.matman()
    const data = model.getData() as DrawingData
    const material = materials.findMaterial(data, materials.create2DMaterial(data, options))
    return { geometry, material, is2d: true }
  }

  showBackground({ bgColor }: DrawingData): void {
    const [r, g, b] = [16, 8, 0].map((bits) => (bgColor >> bits) & 255)
    this.engine.setClearColors(r, g, b, r, g, b)
  }

  /** The whole sheet from above. */
  firstView(model: RenderModel, { aspect, fov }: UnifiedCamera): CameraDescription {
    return sheetView(model.getBoundingBox() as Box3, aspect, fov)
  }

  complete(): void {}

  leave(): void {
    this.engine.renderer().exit2DMode()
  }

  hitTest(_point: ViewportPoint): HitRecord | null {
    return null
  }

  snappingHitTest(_point: ViewportPoint): HitRecord | null {
    return null
  }

  highlight(): void {}
}

function sheetView(box: Box3, aspect: number, fov: number): CameraDescription {
  const { x, y } = box.getSize(new Vector3())
  const target = box.getCenter(new Vector3())
  const orthoScale = aspect > x / y ? y : x / aspect
  const position = target.clone()
  position.z += orthoScale
  // The up vector lies along the line of sight: with a little lean it still tells where up is.
  target.y += 1e-6 * y
  return { position, target, up: new Vector3(0, 0, 1), fov, isPerspective: false, orthoScale }
}
