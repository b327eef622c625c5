/*
 * Fills in the chunks of both shader texts when a shader is defined. The given record stays
 * unchanged, but its uniforms are shared with the copy.
 */
import type { ShaderRecord, UniformSet } from '../ShaderRecord'
import { withChunks } from './chunks'

/** A shader whose texts name chunks. */
export function defineShader<Uniforms extends UniformSet>(
  record: ShaderRecord<Uniforms>,
): ShaderRecord<Uniforms> {
  return {
    ...record,
    vertexShader: withChunks(record.vertexShader),
    fragmentShader: withChunks(record.fragmentShader),
  }
}
