import type { DrawableMesh } from './meshData'
import type { ModelMetadata, PropertyDbFileList } from './modelPackage'
import type { Box3Record, Vector2Record } from './vectors'

/** "metadata.json.gz" beside a drawing. */
export interface DrawingMetadata extends ModelMetadata {
  /** By the index that the drawing uses. "|" in a name parts it from the groups around it. */
  layers?: Record<string, string | { name?: string }>
}

/** "manifest.json.gz" beside a drawing: what belongs to it. Old drawings have none. */
export interface DrawingManifest {
  assets: DrawingAsset[]
}

export interface DrawingAsset {
  id: string
  /** "Kelvoran.CloudPlatform." and the kind. */
  type?: string
  /** From the drawing's folder. */
  URI: string
  mime?: string
  /** Uncompressed bytes. */
  usize?: number
}

/** A node of a drawing's layer tree. */
export interface LayerTreeNode {
  name: string
  id: string | number
  isLayer: boolean
  /** Of a layer: its index in the file. */
  index?: number
  children?: LayerTreeNode[]
  /** Layers beneath this node. */
  childCount?: number
}

export interface Viewport2D {
  units: string
  /** 16 numbers from the viewport's model to the logical page. */
  transform: number[]
}

export interface Clip2D {
  /** Points of each contour, in order. */
  contourCounts: number[]
  /** x0, y0, x1, y1, … of all contours. */
  points: number[]
}

/** For each piece of a flat mesh: the index behind its last one, and its lowest x and y and highest ones. */
export const PIECE_WORDS = 5

/** A mesh of lines and other flat shapes, as `vertexLayout2D.ts` tells. */
export interface FlatMesh extends DrawableMesh {
  indices: Uint16Array
  /** Neighbours in the file lie near each other on the sheet, so that most pieces are out of view from close up. */
  pieces: Float32Array
  /** The objects that appear in it, in rising order. */
  dbIds: Int32Array
}

/** Which kinds of shapes a line material can leave out, and the image that it shows. */
export interface LineMaterialOptions {
  skipEllipticals?: boolean
  skipCircles?: boolean
  skipTriangleGeoms?: boolean
  /** `name` is the image's number in the drawing. Without an address there is nothing to show. */
  image?: { dataURI?: string; name: number }
  /** World units in one unit of the drawing; 1 when absent. */
  modelScale?: number
}

export interface DrawingMesh extends FlatMesh {
  /** What its vertices count from, in page units: those of a plan in survey coordinates would be too coarse. */
  origin: Vector2Record
  material: LineMaterialOptions
}

/** What is known of a drawing before any of it has been read. */
export interface Q2D {
  metadata?: DrawingMetadata
  is2d: true
  /** Page units; 0 when the file tells of no paper. */
  paperWidth: number
  paperHeight: number
  /** The paper; it grows with what is drawn beside it. */
  bbox: Box3Record
  hidePaper: boolean
  /** What lies behind the drawing when it has no paper: 0xRRGGBB. */
  bgColor: number
  /** Layer index of the file to layer number of the renderer. Number 0 is for what lies on no layer. */
  layersMap: Map<number, number>
  /** Layer numbers in use, 0 included. */
  layerCount: number
  layersRoot: LayerTreeNode
  propertydb: PropertyDbFileList
}

/** What is known of a drawing only when all of it has been read. */
export interface Q2DCumulativeProps {
  maxObjectNumber: number
  /** Entry 0 stands for the paper. */
  viewports: (Viewport2D | 0)[]
  /** Entry i belongs to viewport i. */
  clips: (Clip2D | 0)[]
  strings: string[]
  /** The object that each of the strings belongs to. */
  stringDbIds: number[]
}

/** How much of what was read, for the trace. */
export interface DrawingCounts {
  numPolylines: number
  numLineSegs: number
  numCircles: number
  numEllipses: number
  numPolytriangles: number
  numTriangles: number
  opCount: number
}

export interface Q2DLoadOptions {
  /** Leave the paper away. */
  modelSpace?: boolean
  /** 0xRRGGBB; the colour of the paper when absent. */
  bgColor?: number
}
