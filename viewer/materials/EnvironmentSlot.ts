import { cubeTexture, fillFromFile } from '../render/cubeMaps'
import { DecodeEnvMap, type EnvironmentMap } from './environmentMaps'

/** One of the two cubes that light the models: the one in use, and the one that is still on its way. */
export class EnvironmentSlot {
  /** The cube that was asked for last. It may still be empty. */
  wanted: EnvironmentMap | null = null
  private source = ''
  private inUse: EnvironmentMap | null = null

  constructor(
    private readonly use: (map: EnvironmentMap | null) => void,
    private readonly fail: (error: unknown) => void,
    /** Makes the cube that is used as long as the first one from a file is on its way. */
    private readonly standIn?: () => EnvironmentMap,
  ) {}

  /** Answers at once. The cube lights the models as soon as it is there, unless another was asked for since. */
  load(path: string, exposure: number): EnvironmentMap {
    const source = `${exposure} ${path}`
    if (this.wanted && source === this.source) return this.wanted
    const map = cubeTexture()
    this.wanted = map
    this.source = source
    if (!this.inUse?.RGBM && this.standIn) this.put(this.standIn())
    readEnvironment(path, exposure, map).then(
      () => {
        if (this.wanted === map) this.put(map)
      },
      (error) => {
        if (this.wanted !== map) return
        this.wanted = null
        this.fail(error)
      },
    )
    return map
  }

  set(map: EnvironmentMap | null): void {
    this.wanted = map
    this.source = ''
    this.put(map)
  }

  private put(map: EnvironmentMap | null): void {
    const previous = this.inUse
    this.inUse = map
    this.use(map)
    if (previous !== map) previous?.dispose()
  }
}

async function readEnvironment(path: string, exposure: number, map: EnvironmentMap): Promise<void> {
  const response = await fetch(path)
  if (!response.ok) throw new Error(`${path} was answered with ${response.status}.`)
  const file = await response.arrayBuffer()
  try {
    fillFromFile(map, file)
  } catch (error) {
    throw new Error(`${path} can't light the model: ${(error as Error).message}.`)
  }
  map.LogLuv = path.includes('logluv')
  map.RGBM = path.includes('rgbm')
  if (map.LogLuv) DecodeEnvMap(map, exposure)
}
