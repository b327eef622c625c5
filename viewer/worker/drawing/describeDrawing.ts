/*
 * Turns a drawing's metadata and manifest into the record that stands before any op is read: paper
 * size, first bounding box, layers and property files. The scale from file units to page units and
 * the image addresses are derived separately from the same inputs. Nothing here keeps state, and
 * absent metadata leads to no paper and a scale of 1.
 */
import type {
  DrawingAsset,
  DrawingManifest,
  DrawingMetadata,
  Q2D,
  Q2DLoadOptions,
} from '../../shared/drawing'
import type { PropertyDbFileList } from '../../shared/modelPackage'
import { assetKind, PROPERTY_FILES } from '../assetKinds'
import { createLayerGroups, listLayers, numberLayers } from './layers'
import type { PageScale } from './OpReader'

const WHITE = 0xffffff

/** What is known of a drawing before its first op. */
export function describeDrawing(
  metadata: DrawingMetadata | undefined,
  manifest: DrawingManifest | undefined,
  { modelSpace = false, bgColor = WHITE }: Q2DLoadOptions,
): Q2D {
  const layers = listLayers(metadata ?? {})
  const { page_width = 0, page_height = 0, hide_paper = false } = metadata?.page_dimensions ?? {}
  // Both sides must be usable: a page 36 wide and 0 high counts as no paper, so its box is 0 by 0
  // and the paper is hidden.
  const hasPaper = isSize(page_width) && isSize(page_height)
  const [paperWidth, paperHeight] = hasPaper ? [page_width, page_height] : [0, 0]
  return {
    metadata,
    is2d: true,
    paperWidth,
    paperHeight,
    bbox: { min: { x: 0, y: 0, z: 0 }, max: { x: paperWidth, y: paperHeight, z: 0 } },
    hidePaper: hide_paper || modelSpace || !hasPaper,
    bgColor,
    layersMap: numberLayers(layers),
    layerCount: layers.length + 1,
    layersRoot: createLayerGroups(layers),
    propertydb: listPropertyFiles(manifest?.assets ?? []),
  }
}

export function pageScaleOf(metadata: DrawingMetadata | undefined): PageScale {
  const { page_width = 0, page_height = 0, plot_width = 0, plot_height = 0 } = metadata?.page_dimensions ?? {}
  // A page 36 wide with a plot width of 7200 gives 0.005. A plot width of 0 gives Infinity or NaN,
  // which isSize rejects, so the scale becomes 1.
  const x = page_width / plot_width
  const y = page_height / plot_height
  return { x: isSize(x) ? x : 1, y: isSize(y) ? y : 1 }
}

/** Addresses by the id that the drawing uses. */
export function listImages({ assets }: DrawingManifest, basePath: string): Map<string, string> {
  const images = assets.filter(({ mime }) => mime?.includes('image/'))
  // An id 'a.b.png' is found under 'a'; of images that share this key, the last one stays.
  return new Map(images.map(({ id, URI }) => [id.split('.', 1)[0], basePath + URI]))
}

function listPropertyFiles(assets: DrawingAsset[]): PropertyDbFileList {
  const files: PropertyDbFileList = { attrs: [], avs: [], ids: [], values: [], offsets: [] }
  for (const { id, type = '', URI } of assets) {
    const kind = PROPERTY_FILES.get(assetKind(type))
    // The offsets of another table have the same type.
    if (kind && !(kind === 'offsets' && id.includes('rcv'))) files[kind].push(URI)
  }
  return files
}

function isSize(length: number): boolean {
  return Number.isFinite(length) && length > 0
}
