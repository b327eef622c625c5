import { Box3, Matrix4, Vector3 } from '../foundation/three'
import type { DrawingData } from '../scene/DrawingData'
import type { ModelSource } from '../scene/PackageData'
import type { Q2D, Q2DCumulativeProps } from '../shared/drawing'
import type { Box3Record } from '../shared/vectors'
import { NOTHING_LOADED } from './toPackageData'

/** Makes the record of a model out of a drawing that has yet to be read. */
export function toDrawingData(
  drawing: Q2D & Partial<Q2DCumulativeProps>,
  { urn, basePath, trustedUrl }: ModelSource,
  placementTransform?: Matrix4,
): DrawingData {
  // A host page may have given a plain record with the elements.
  const placement = new Matrix4().copy(placementTransform ?? new Matrix4())
  return {
    maxObjectNumber: 0,
    viewports: [0],
    clips: [0],
    strings: [],
    stringDbIds: [],
    ...drawing,
    bbox: placedBox(drawing.bbox, placement),
    placement,
    modelScale: placement.getMaxScaleOnAxis(),
    isPlaced: Boolean(placementTransform),
    fragments: {
      length: 0,
      numLoaded: 0,
      boxes: new Float32Array(),
      transforms: new Float32Array(),
      materials: new Int32Array(),
      fragId2dbId: [],
      dbId2fragId: new Map(),
      packIds: null,
      entityIndexes: null,
      mesh2frag: null,
    },
    manifest: { assets: [] },
    geompacks: [],
    cameras: [],
    lights: [],
    globalOffset: { x: 0, y: 0, z: 0 },
    packFileTotalSize: 0,
    primitiveCount: 0,
    urn,
    basePath,
    trustedUrl,
    ...NOTHING_LOADED,
  }
}

/** A box of the page, in the world. */
export function placedBox({ min, max }: Box3Record, placement: Matrix4): Box3 {
  const box = new Box3(new Vector3(min.x, min.y, min.z), new Vector3(max.x, max.y, max.z))
  return box.applyMatrix4(placement)
}
