import { MaterialManager } from '../materials/MaterialManager'
import { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import { GroundReflection } from '../render/passes/GroundReflection'
import { GroundShadow } from '../render/passes/GroundShadow'
import { RenderContext } from '../render/RenderContext'
import { isMobileDevice } from '../shared/device'

/** How the GPU is asked for. Host pages may change it before they make a viewer. */
export const InitParametersSetting = {
  alpha: false,
  antialias: false,
  depth: false,
  preserveDrawingBuffer: false,
  premultipliedAlpha: false,
  stencil: false,
}

/** Makes what the engine drives. Tests hand it parts that write down what they are told. */
export const engineParts = {
  createRenderer(canvas: HTMLCanvasElement, onContextRestored: () => void): GlimmetWebGLRenderer {
    const renderer = new GlimmetWebGLRenderer({ ...InitParametersSetting, canvas })
    renderer.autoClear = false
    renderer.onContextRestored = onContextRestored
    return renderer
  },
  /** Begins as most users have it: other settings would have all targets made again, while a phone waits. */
  createRenderContext(): RenderContext {
    const context = new RenderContext()
    Object.assign(context.settings, { sao: true, antialias: !isMobileDevice() })
    return context
  },
  createMaterials: (...args: ConstructorParameters<typeof MaterialManager>) => new MaterialManager(...args),
  createShadow: (renderer: GlimmetWebGLRenderer) => new GroundShadow(renderer),
  createReflection: (...args: ConstructorParameters<typeof GroundReflection>) =>
    new GroundReflection(...args),
}

export type EngineParts = typeof engineParts
