/*
 * Keeps the table in which shaders are looked up by name; three are there from the start, and
 * registering a name again replaces its shader.
 */
import type { ShaderRecord } from './ShaderRecord'
import { DashedShader, GlimmetBasicShader, GlimmetPhongShader } from './shaders/sceneShaders'

/** Shaders that materials know by name. */
const shaders = new Map<string, ShaderRecord>([
  ['glimmet_phong', GlimmetPhongShader],
  ['glimmet_basic', GlimmetBasicShader],
  ['dashed', DashedShader],
])

export function registerShader(name: string, shader: ShaderRecord): void {
  shaders.set(name, shader)
}

export function registeredShader(name: string): ShaderRecord {
  const shader = shaders.get(name)
  // Fails at the lookup, with the name, instead of handing on undefined.
  if (!shader) throw new Error(`No shader is registered as "${name}".`)
  return shader
}
