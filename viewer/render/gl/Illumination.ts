/*
 * Turns lights and a lighting state into uniform values, and into the counts, encodings and key
 * that tell which programs fit them. The constructor does all the work, and the numbers are
 * copies: a light that moves later shows only in a new instance. The arrays for one kind of light
 * keep the same order, so equal positions in them belong to the same light. An instance without
 * lights supplies the uniform names at the end.
 */
import {
  AmbientLight,
  type Color,
  DirectionalLight,
  type Light,
  type Object3D,
  PointLight,
  SpotLight,
  Vector3,
} from '../../foundation/three'
import { type EnvironmentCube, LightingState } from '../LightingState'
import type { UniformSet } from '../ShaderRecord'

/** How the texels of an environment map are encoded. */
export type Encoding = 'none' | 'plain' | 'gamma' | 'rgbm'

/**
 * The position here is the encoding's number in `key`, from 0 to 3.
 */
const ENCODINGS: readonly Encoding[] = ['none', 'plain', 'gamma', 'rgbm']

/** Lights and surroundings at one moment, as shaders read them. Positions and directions are in world space. */
export class Illumination {
  readonly directional: number
  readonly point: number
  readonly spot: number
  readonly toneMap: 0 | 1 | 2
  readonly environment: Encoding
  readonly irradiance: Encoding
  /** For all materials that are lit. */
  readonly lights: UniformSet
  /** For those that take the renderer's lighting. */
  readonly surroundings: UniformSet
  /** The same number for all that the same programs serve. */
  readonly key: number

  constructor(lighting: LightingState, lights: readonly Light[]) {
    // Parents are updated too, children not. Positions and directions below are read from these
    // matrices and would be stale without this.
    for (const light of lights) light.updateWorldMatrix(true, false)
    const directional = lights.filter((light) => light instanceof DirectionalLight)
    const point = lights.filter((light) => light instanceof PointLight)
    const spot = lights.filter((light) => light instanceof SpotLight)
    this.directional = directional.length
    this.point = point.length
    this.spot = spot.length
    this.toneMap = lighting.toneMap
    this.environment = encodingOf(lighting.environment)
    this.irradiance = encodingOf(lighting.irradiance)
    // Colours, positions and directions take three numbers per light, so two point lights give
    // six; distances, cosines and exponents take one. A penumbra of 0.5 becomes an exponent of 5.
    this.lights = {
      ambientLightColor: { value: ambientColor(lights) },
      directionalLightColor: { value: colors(directional) },
      directionalLightDirection: { value: directional.flatMap(directionOf) },
      pointLightColor: { value: colors(point) },
      pointLightPosition: { value: point.flatMap(positionOf) },
      pointLightDistance: { value: point.map(({ distance }) => distance) },
      spotLightColor: { value: colors(spot) },
      spotLightPosition: { value: spot.flatMap(positionOf) },
      spotLightDistance: { value: spot.map(({ distance }) => distance) },
      spotLightDirection: { value: spot.flatMap(directionOf) },
      spotLightAngleCos: { value: spot.map(({ angle }) => Math.cos(angle)) },
      spotLightExponent: { value: spot.map(({ penumbra }) => 10 * penumbra) },
    }
    // Exposures are powers of two: 0 leaves the brightness as it is, -1 halves it.
    this.surroundings = {
      envMap: { value: lighting.environment },
      irradianceMap: { value: lighting.irradiance },
      envMapExposure: { value: 2 ** lighting.environmentExposure },
      envRotationSin: { value: Math.sin(lighting.environmentRotation) },
      envRotationCos: { value: Math.cos(lighting.environmentRotation) },
      exposureBias: { value: 2 ** lighting.exposureBias },
    }
    const encodings = ENCODINGS.indexOf(this.environment) * 4 + ENCODINGS.indexOf(this.irradiance)
    // Each part is a digit to base 16, so point and spot lights stay distinct up to 15 of each.
    // With 2 directional lights, 1 point light, no spot light, tone map 1 and encodings 11, the
    // key is 135195.
    this.key = [this.point, this.spot, this.toneMap, encodings].reduce(
      (key, part) => key * 16 + part,
      this.directional,
    )
  }
}

function encodingOf(cube: EnvironmentCube | null): Encoding {
  if (!cube) return 'none'
  // Gamma wins when both flags are set.
  return cube.GammaEncoded ? 'gamma' : cube.RGBM ? 'rgbm' : 'plain'
}

function ambientColor(lights: readonly Light[]): number[] {
  const ambient = lights.filter((light) => light instanceof AmbientLight).map(colorOf)
  // Ambient lights add up to one colour, black without any; the sum isn't clamped.
  return ambient.reduce((sum, color) => sum.map((part, i) => part + color[i]), [0, 0, 0])
}

function colors(lights: readonly Light[]): number[] {
  return lights.flatMap(colorOf)
}

/** Shaders turn colours into linear ones themselves. */
function colorOf({ color, intensity }: { color: Color; intensity: number }): number[] {
  return color.toArray().map((part) => part * intensity)
}

function positionOf(object: Object3D): number[] {
  return new Vector3().setFromMatrixPosition(object.matrixWorld).toArray()
}

/** From what is lit to the light. */
function directionOf(light: Light & { target: Object3D }): number[] {
  // The target isn't among the lights updated in the constructor, so its matrix is brought up to
  // date here.
  light.target.updateWorldMatrix(true, false)
  const target = new Vector3().setFromMatrixPosition(light.target.matrixWorld)
  // A light at (0, 0, 10) aimed at the origin gives (0, 0, 1).
  return new Vector3().setFromMatrixPosition(light.matrixWorld).sub(target).normalize().toArray()
}

/**
 * Must stand below `ENCODINGS` and the class, which its constructor call needs already
 * initialised.
 */
const NONE = new Illumination(new LightingState(), [])
export const LIGHT_UNIFORMS: ReadonlySet<string> = new Set(Object.keys(NONE.lights))
export const SURROUNDING_UNIFORMS: ReadonlySet<string> = new Set(Object.keys(NONE.surroundings))
