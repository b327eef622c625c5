import type { Texture } from '../foundation/three'
import type { RenderTarget } from './RenderTarget'

/** Numbers, vectors, colours, matrices, textures and targets, or lists of them. The program tells the type. */
export interface Uniform<Value = unknown> {
  value: Value
}

export type UniformSet = Record<string, Uniform>

/** A sampler's value: a target stands for its texture. Without one the shader reads white. */
export type Sampled = Texture | RenderTarget | null

/** Written as `#define NAME value`. */
export type Defines = Record<string, string | number>

/** What a fragment shader writes, to `OUT_COLOR`, `OUT_NORMAL_DEPTH` and `OUT_ID`. */
export type ShaderOutput = 'color' | 'normalDepth' | 'id'

/**
 * A shader in the style of GLSL ES 1.00. The renderer puts a header before both texts: version, precision, the
 * standard attributes and matrices, the outputs, and the defines that the text mentions.
 */
export interface ShaderRecord<Uniforms extends UniformSet = UniformSet> {
  /** With their first values; a material takes copies. */
  uniforms: Uniforms
  defines?: Defines
  vertexShader: string
  fragmentShader: string
  /**
   * All that the shader can write, colour alone when absent. Beside the first one, an output is there only when
   * the material asks for it: the shader tests `MRT_NORMALS` and `MRT_ID_BUFFER`.
   */
  outputs?: readonly ShaderOutput[]
}

/** Copies of the uniforms, with values of their own. Textures and targets stay shared. */
export function cloneUniforms<Uniforms extends UniformSet>(uniforms: Uniforms): Uniforms {
  const entries = Object.entries(uniforms).map(([name, { value }]) => [name, { value: cloneValue(value) }])
  return Object.fromEntries(entries)
}

/** Where the shader has it. One by one: this runs for every change of material, which must leave no garbage. */
export function setUniform(uniforms: UniformSet, name: string, value: unknown): void {
  const uniform = uniforms[name]
  if (uniform) uniform.value = value
}

export function cloneValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(cloneValue)
  return isMathValue(value) ? value.clone() : value
}

function isMathValue(value: unknown): value is { clone(): unknown } {
  // What the 3D library can write into an array of numbers is a vector, a colour, a matrix or the like.
  return value instanceof Object && 'toArray' in value && 'clone' in value
}

const INCLUDE = /^[ \t]*#include +<?(\w+)>?.*$/gm

/** Puts a chunk in the place of every line `#include NAME`. Chunks may include others. */
export function includeChunks(source: string, chunks: Readonly<Record<string, string>>): string {
  return source.replace(INCLUDE, (_, name: string) => {
    if (!Object.hasOwn(chunks, name)) throw new Error(`There is no shader chunk ${name}.`)
    return includeChunks(chunks[name], chunks)
  })
}
