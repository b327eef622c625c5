/*
 * The package is wrapped in a new record whose box and camera vectors are rebuilt as objects of
 * three, because plain data has none of their methods. The counters start from `NOTHING_LOADED`,
 * which is spread last and so wins over package fields of the same name.
 */
import type { ModelCamera } from '../foundation/ModelData'
import { Box3, Vector3 } from '../foundation/three'
import type { ModelSource, PackageData } from '../scene/PackageData'
import type { Package } from '../shared/modelPackage'
import type { Vector3Record } from '../shared/vectors'
import { FIRST_REPAINT } from './meshIntake'

/** What a load counts, and where it begins. */
export const NOTHING_LOADED = {
  loadDone: false,
  geomPolyCount: 0,
  instancePolyCount: 0,
  geomMemory: 0,
  meshCount: 0,
  gpuNumMeshes: 0,
  gpuMeshMemory: 0,
  nextRepaintPolys: FIRST_REPAINT,
  numRepaints: 0,
}

/** Turns the worker's package into the record of a model. What crosses a thread arrives as plain data. */
export function toPackageData(vkt: Package, { urn, basePath, trustedUrl }: ModelSource): PackageData {
  const { fragments, bbox, cameras } = vkt
  // The copy is shallow, so other arrays are shared with the package. Missing polygon counts
  // become one zero for each fragment. An undefined camera keeps its place, so the indices of the
  // others still hold.
  return {
    ...vkt,
    fragments: {
      ...fragments,
      numLoaded: 0,
      polygonCounts: fragments.polygonCounts ?? new Int32Array(fragments.length),
    },
    bbox: new Box3(vector(bbox.min), vector(bbox.max)),
    cameras: cameras.map(
      (camera): ModelCamera | undefined =>
        camera && {
          ...camera,
          position: vector(camera.position),
          target: vector(camera.target),
          up: vector(camera.up),
        },
    ),
    urn,
    basePath,
    trustedUrl,
    ...NOTHING_LOADED,
  }
}

function vector({ x, y, z }: Vector3Record): Vector3 {
  return new Vector3(x, y, z)
}
