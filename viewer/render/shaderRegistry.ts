import type { ShaderRecord } from './ShaderRecord'

/** Shaders that materials know by name: "glimmet_phong", "glimmet_basic", "dashed". */
const shaders = new Map<string, ShaderRecord>()

export function registerShader(name: string, shader: ShaderRecord): void {
  shaders.set(name, shader)
}

export function registeredShader(name: string): ShaderRecord {
  const shader = shaders.get(name)
  if (!shader) throw new Error(`No shader is registered as "${name}".`)
  return shader
}
