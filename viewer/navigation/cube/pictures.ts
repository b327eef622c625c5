import { getResourceUrl } from '../../foundation/resources'
import { stderr } from '../../foundation/stderr'
import { type CubeTexture, Texture } from '../../foundation/three'
import { cubeTexture, fillFromFile } from '../../render/cubeMaps'

const FOLDER = 'res/textures/'
const LABELS = 'CXcrossRGBA8small.dds'

/** An empty texture, which gets its picture when it is there. */
export function loadPicture(name: string, onLoad: () => void): Texture {
  const image = new Image()
  const texture = new Texture(image)
  // A page's own server gets its cookies anyway, and others should not.
  image.crossOrigin = 'anonymous'
  image.onload = () => {
    texture.needsUpdate = true
    onLoad()
  }
  image.src = getResourceUrl(`${FOLDER}${name}.png`)
  return texture
}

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
