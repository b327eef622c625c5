import type { ShaderRecord, UniformSet } from '../ShaderRecord'
import type { ViewerMaterial } from '../ViewerMaterial'
import type { AttributeLocations } from './AttributeLocations'
import type { Device } from './Device'
import { LIGHT_UNIFORMS, SURROUNDING_UNIFORMS } from './Illumination'
import type { ProgramHeaders } from './programHeaders'
import { type ActiveUniform, activeUniforms } from './uniforms'

const VIEW_UNIFORMS = new Set(['projectionMatrix', 'viewMatrix', 'viewMatrixInverse', 'mvpMatrix'])
const OBJECT_UNIFORMS = new Set(['modelMatrix', 'modelViewMatrix', 'dbId', 'idShift'])
const PART_UNIFORMS = new Set(['places', 'ids', 'batchOrigin', 'batchFromCamera', 'runs', 'run', 'paints'])

/** Units of textures, -1 for one that the shader doesn't read, and places of uniforms. */
interface PartUniforms {
  places: number
  ids: number
  batchOrigin: WebGLUniformLocation | null
  batchFromCamera: WebGLUniformLocation | null
  runs: WebGLUniformLocation | null
  run: WebGLUniformLocation | null
  paints: WebGLUniformLocation | null
}

/** A linked program with its uniforms, sorted by what changes them. All materials with equal texts share it. */
export class Program {
  /** Materials that hold it. */
  usedTimes = 0
  /** Slots that it writes, one bit each. */
  readonly slots: number
  readonly samplers: ActiveUniform[]
  readonly view: ActiveUniform[]
  readonly lights: ActiveUniform[]
  readonly surroundings: ActiveUniform[]
  readonly own: ActiveUniform[]
  /** Of the object that is drawn; null for what the shader doesn't read. */
  readonly modelMatrix: WebGLUniformLocation | null
  readonly modelViewMatrix: WebGLUniformLocation | null
  readonly dbId: WebGLUniformLocation | null
  readonly idShift: WebGLUniformLocation | null
  /** Of parts that are drawn at once. */
  readonly parts: PartUniforms
  /** Whose values its uniforms hold. */
  viewVersion = -1
  call = -1
  lightsFrom: UniformSet | null = null
  surroundingsFrom: UniformSet | null = null
  ownFrom: ViewerMaterial | null = null

  /** Waits until the driver has linked it. */
  constructor(
    device: Device,
    { outputs }: ProgramHeaders,
    readonly code: string,
    readonly handle: WebGLProgram,
  ) {
    const { gl } = device
    this.slots = outputs.length > 1 ? outputs.reduce((bits, one) => bits | (1 << device.slotOf(one)), 0) : 1
    tellFailure(gl, handle)
    gl.useProgram(handle)
    const uniforms = activeUniforms(gl, handle)
    const numbers = uniforms.filter(({ unit }) => unit < 0)
    const among = (names: ReadonlySet<string>) => numbers.filter(({ name }) => names.has(name))
    this.samplers = uniforms.filter(({ name, unit }) => unit >= 0 && !PART_UNIFORMS.has(name))
    this.view = among(VIEW_UNIFORMS)
    this.lights = among(LIGHT_UNIFORMS)
    this.surroundings = among(SURROUNDING_UNIFORMS)
    const others = new Set([
      ...this.view,
      ...this.lights,
      ...this.surroundings,
      ...among(OBJECT_UNIFORMS),
      ...among(PART_UNIFORMS),
    ])
    this.own = numbers.filter((uniform) => !others.has(uniform))
    const at = (wanted: string) => numbers.find(({ name }) => name === wanted)?.location ?? null
    this.modelMatrix = at('modelMatrix')
    this.modelViewMatrix = at('modelViewMatrix')
    this.dbId = at('dbId')
    this.idShift = at('idShift')
    const unitOf = (wanted: string) => uniforms.find(({ name }) => name === wanted)?.unit ?? -1
    this.parts = {
      places: unitOf('places'),
      ids: unitOf('ids'),
      batchOrigin: at('batchOrigin'),
      batchFromCamera: at('batchFromCamera'),
      runs: at('runs'),
      run: at('run'),
      paints: at('paints'),
    }
  }
}

/** The GPU's driver works on while the page does other things. Whoever asks anything about the program waits for it. */
export function startLinking(
  gl: WebGL2RenderingContext,
  locations: AttributeLocations,
  { vertexShader, fragmentShader }: ShaderRecord,
  { vertex, fragment }: ProgramHeaders,
): WebGLProgram {
  const program = gl.createProgram()
  const vertexText = vertex + vertexShader
  gl.attachShader(program, compile(gl, gl.VERTEX_SHADER, vertexText))
  gl.attachShader(program, compile(gl, gl.FRAGMENT_SHADER, fragment + fragmentShader))
  for (const [name, location] of locations.inText(vertexText)) gl.bindAttribLocation(program, location, name)
  gl.linkProgram(program)
  return program
}

function tellFailure(gl: WebGL2RenderingContext, program: WebGLProgram): void {
  const shaders = gl.getAttachedShaders(program) ?? []
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
    const reasons = [gl.getProgramInfoLog(program), ...shaders.map((shader) => gl.getShaderInfoLog(shader))]
    console.error('A shader does not work on this device.', reasons.filter(Boolean).join('\n'))
  }
  for (const shader of shaders) gl.deleteShader(shader)
}

function compile(gl: WebGL2RenderingContext, stage: number, text: string): WebGLShader {
  const shader = gl.createShader(stage) as WebGLShader
  gl.shaderSource(shader, text)
  gl.compileShader(shader)
  return shader
}
