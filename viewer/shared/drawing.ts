import type { MeshData } from './meshData'
import type { Manifest, ModelMetadata, PropertyDbFileList } from './modelPackage'
import type { Box3Record } from './vectors'

/** A node of a drawing's layer tree. */
export interface LayerTreeNode {
  name: string
  id: string | number
  isLayer: boolean
  index?: number
  children?: LayerTreeNode[]
  /** Layers beneath this node. */
  childCount?: number
}

export interface Viewport2D {
  units: string
  /** 16 numbers from the page to the model. */
  transform: number[]
}

export interface Clip2D {
  /** Points of each contour, in order. */
  contourCounts: number[]
  /** x0, y0, x1, y1, … of all contours. */
  points: number[]
}

/** A 2D mesh holds many objects and says how its lines are drawn. */
export interface DrawingMesh extends MeshData {
  numInstances?: number
  /** The objects that appear in it. */
  dbIds: Record<number, number>
  material?: {
    skipEllipticals: boolean
    skipCircles: boolean
    skipTriangleGeoms: boolean
    useInstancing: boolean
    image?: { dataURI: string; name: number }
  }
}

/** What is known of a drawing only when all of it has been read. */
export interface Q2DCumulativeProps {
  maxObjectNumber: number
  /** Entry 0 stands for the paper. */
  viewports: (Viewport2D | 0)[]
  /** Entry i belongs to viewport i. */
  clips: (Clip2D | 0)[]
  strings: string[]
  stringDbIds: number[]
}

/** A 2D drawing as its reader leaves it. */
export interface Q2D extends Q2DCumulativeProps {
  metadata?: ModelMetadata
  is2d: true
  paperWidth: number
  paperHeight: number
  hidePaper: boolean
  bbox: Box3Record
  /** Layer index of the file to layer number of the renderer. */
  layersMap: Record<number, number>
  layerCount: number
  layersRoot: LayerTreeNode
  propertydb: PropertyDbFileList
  manifestAvailable: boolean
  bgColor: number
  meshes: DrawingMesh[]
}

export interface Q2DLoadOptions {
  modelSpace?: boolean
  /** 0xAABBGGRR */
  bgColor?: number
}

export type DrawingManifest = Manifest
