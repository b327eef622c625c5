import { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { cloneOmbrelMaterial, createOmbrelMaterial } from './ombrel/OmbrelMaterial'
import { GaussianPass } from './passes/GaussianPass'
import { GroundReflection } from './passes/GroundReflection'
import { GroundShadow } from './passes/GroundShadow'
import { JovShaderPass } from './passes/JovShaderPass'
import { RenderContext } from './RenderContext'
import { publishedShaders } from './shaders/publishedShaders'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    GaussianPass,
    GlimmetWebGLRenderer,
    GroundReflection,
    GroundShadow,
    JovShaderPass,
    RenderContext,
    cloneOmbrelMaterial,
    createOmbrelMaterial,
  },
  'Kelvoran.Viewing.Shaders': publishedShaders,
}
