import { getResourceUrl } from './resources'
import { Texture } from './three'

/** An empty texture, which gets a picture of `res/textures/` when that is there. */
export function loadPicture(name: string, onLoad: () => void): Texture {
  const image = new Image()
  const texture = new Texture(image)
  // A page's own server gets its cookies anyway, and others should not.
  image.crossOrigin = 'anonymous'
  image.onload = () => {
    texture.needsUpdate = true
    onLoad()
  }
  image.src = getResourceUrl(`res/textures/${name}.png`)
  return texture
}
