import { getResourceUrl } from '../../foundation/resources'
import { stderr } from '../../foundation/stderr'
import type { CubeTexture } from '../../foundation/three'
import { cubeTexture, fillFromFile } from '../../render/cubeMaps'

const FOLDER = 'res/textures/'
const LABELS = 'CXcrossRGBA8small.dds'

/** The words on the six faces, from the folder of a language or else the English ones. Null where there are none. */
export async function loadLabels(folder: string): Promise<CubeTexture | null> {
  for (const place of new Set([folder || FOLDER, FOLDER])) {
    try {
      const response = await fetch(getResourceUrl(place + LABELS))
      if (!response.ok) throw new Error(`status ${response.status}`)
      const labels = cubeTexture()
      fillFromFile(labels, await response.arrayBuffer())
      return labels
    } catch (error) {
      stderr(`No labels for the orientation cube in ${place}:`, error)
    }
  }
  return null
}
