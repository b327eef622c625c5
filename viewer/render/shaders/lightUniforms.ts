/*
 * Holds the start values of the uniforms that lit materials have in common, for shader definitions
 * to spread into their own sets. A spread copies references, so those definitions receive the same
 * `{ value }` objects, not copies.
 */
import { Vector3 } from '../../foundation/three'
import type { Sampled, Uniform } from '../ShaderRecord'

/**
 * A function rather than a constant, so that no two texture slots share one object.
 */
export const sampled = (): Uniform<Sampled> => ({ value: null })

/** Positions and directions in world space; directions point to the light. */
export const lightUniforms = {
  ambientLightColor: { value: new Vector3() },
  directionalLightColor: { value: [] as number[] },
  directionalLightDirection: { value: [] as number[] },
  pointLightColor: { value: [] as number[] },
  pointLightPosition: { value: [] as number[] },
  pointLightDistance: { value: [] as number[] },
  spotLightColor: { value: [] as number[] },
  spotLightPosition: { value: [] as number[] },
  spotLightDirection: { value: [] as number[] },
  spotLightAngleCos: { value: [] as number[] },
  spotLightExponent: { value: [] as number[] },
  spotLightDistance: { value: [] as number[] },
}

/** Of materials that take the renderer's lighting. */
export const surroundingUniforms = {
  envMap: sampled(),
  irradianceMap: sampled(),
  exposureBias: { value: 1 },
  envMapExposure: { value: 1 },
  envRotationSin: { value: 0 },
  envRotationCos: { value: 1 },
}
