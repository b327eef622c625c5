import type { Vector3 } from '../foundation/three'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { facesOf } from './gl/textureImages'
import { type EnvironmentCube, type Lighting, LightingState } from './LightingState'
import { type Looks, type LooksState, makeLooksState } from './LooksState'
import type { ViewerMaterial } from './ViewerMaterial'

/**
 * What every render context offers to change how pictures look. All of it goes into the two records of the renderer,
 * so that another context shows the same from its first picture on.
 */
export abstract class LookOperations {
  protected renderer: GlimmetWebGLRenderer | undefined
  /** They count until there is a renderer. */
  private readonly own = { looks: makeLooksState(), lighting: new LightingState() }

  /** Brings what this context has made into line with the record. */
  abstract followLooks(): void

  // --- Effects and background -------------------------------------------------------------------------------

  initPostPipeline(useSAO: boolean, useFXAA: boolean): void {
    const toonShaded = this.looks.toonShaded && !useSAO
    this.changeLooks({ sao: useSAO, antialias: useFXAA, toonShaded })
  }

  /** Off leaves ambient occlusion on and ids off. */
  toggleCelShading(value: boolean): void {
    this.changeLooks({ toonShaded: value, idbuffer: value, sao: !value })
  }

  /** For drawings. The material draws ids alone. */
  enter2DMode(idMaterial: ViewerMaterial): void {
    this.changeLooks({ idMaterial })
  }

  exit2DMode(): void {
    this.changeLooks({ idMaterial: null })
  }

  /** Channels from 0 to 1. Phones get one colour: a gradient costs them a pass. */
  setClearColors(colorTop: Vector3, colorBot?: Vector3 | null): void {
    this.changeLooks({ colorTop: colorTop.clone(), colorBottom: (colorBot ?? colorTop).clone() })
  }

  toggleEnvMapBackground(envMapBg: boolean): void {
    this.changeLooks({ envMapBg })
  }

  /** Whether normals and depths are drawn of backs too. */
  toggleTwoSided(haveTwoSided: boolean): void {
    this.changeLooks({ haveTwoSided })
  }

  /** Metres in one unit of the model. */
  setUnitScale(unitScale: number): void {
    this.changeLooks({ unitScale })
  }

  getUnitScale(): number {
    return this.looks.unitScale
  }

  /** World units; what is absent stays. */
  setAOOptions(radius?: number, intensity?: number): void {
    const { aoRadius, aoIntensity } = this.looks
    this.changeLooks({ aoRadius: radius ?? aoRadius, aoIntensity: intensity ?? aoIntensity })
  }

  getAORadius(): number {
    return this.looks.aoRadius
  }

  getAOIntensity(): number {
    return this.looks.aoIntensity
  }

  // --- Light ------------------------------------------------------------------------------------------------

  /** An environment that is still loading is left to the one who loads it. */
  setCubeMap(environment: EnvironmentCube | null): void {
    if (!environment || facesOf(environment)) this.lighting.change({ environment })
  }

  /** Radians about the vertical axis. */
  setEnvRotation(environmentRotation: number): void {
    this.lighting.change({ environmentRotation })
  }

  getEnvRotation(): number {
    return this.lighting.environmentRotation
  }

  /** log2. */
  setTonemapExposureBias(exposureBias: number): void {
    this.lighting.change({ exposureBias })
  }

  getExposureBias(): number {
    return this.lighting.exposureBias
  }

  /** 0 none, 1 keeps hues, 2 like film. */
  setTonemapMethod(toneMap: Lighting['toneMap']): void {
    this.lighting.change({ toneMap })
  }

  getToneMapMethod(): Lighting['toneMap'] {
    return this.lighting.toneMap
  }

  // ------------------------------------------------------------------------------------------------------------

  protected get looks(): LooksState {
    return this.renderer?.looks ?? this.own.looks
  }

  private get lighting(): LightingState {
    return this.renderer?.lighting ?? this.own.lighting
  }

  changeLooks(values: Partial<Looks>): void {
    this.looks.change(values)
    this.followLooks()
  }
}
