/*
 * Gathers the classes, constants and mesh conversion of the scene under one namespace path for
 * host pages. The entries are the imported objects themselves, except for the conversion, which is
 * wrapped to work on a record in place.
 */
import type { MeshData } from '../shared/meshData'
import { FragmentList } from './FragmentList'
import { FragmentPointer } from './FragmentPointer'
import { CONTAINS, INTERSECTS, OUTSIDE } from './FrustumIntersector'
import {
  MESH_HIDE,
  MESH_HIGHLIGHTED,
  MESH_ISLINE,
  MESH_MOVED,
  MESH_RENDERFLAG,
  MESH_VISIBLE,
  RENDER_FINISHED,
  RENDER_HIDDEN,
  RENDER_HIGHLIGHTED,
  RENDER_NORMAL,
} from './flags'
import { GeometryList } from './GeometryList'
import { InstanceTree } from './InstanceTree'
import type { JovBufferGeometry } from './JovBufferGeometry'
import { MultiModelSelector } from './MultiModelSelector'
import { MultiModelVisibilityManager } from './MultiModelVisibilityManager'
import { meshToGeometry } from './meshToGeometry'
import { Selector } from './Selector'
import { VertexBufferReader } from './VertexBufferReader'
import { VisibilityManager } from './VisibilityManager'

/** A mesh as a worker posts it, which becomes a geometry in its place. */
interface MeshRecord {
  /**
   * Null once it has been converted.
   */
  mesh: MeshData | null
  is2d?: boolean
  geometry?: JovBufferGeometry
}

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    BufferGeometryUtils: {
      meshToGeometry(record: MeshRecord): void {
        // The call reaches the imported function, not this method, since a method's name is no
        // variable inside it. Should it throw, the mesh stays in the record.
        if (record.mesh) record.geometry = meshToGeometry(record.mesh, record.is2d)
        // Lets go of the mesh, whose arrays the geometry now uses. A second call finds null and
        // keeps the geometry made before.
        record.mesh = null
      },
    },
    CONTAINS,
    FragmentList,
    FragmentPointer,
    GeometryList,
    InstanceTree,
    INTERSECTS,
    MESH_HIDE,
    MESH_HIGHLIGHTED,
    MESH_ISLINE,
    MESH_MOVED,
    MESH_RENDERFLAG,
    MESH_VISIBLE,
    MultiModelSelector,
    MultiModelVisibilityManager,
    OUTSIDE,
    RENDER_FINISHED,
    RENDER_HIDDEN,
    RENDER_HIGHLIGHTED,
    RENDER_NORMAL,
    Selector,
    VertexBufferReader,
    VisibilityManager,
  },
}
