import type { ShaderRecord } from '../ShaderRecord'
import { ViewerMaterial } from '../ViewerMaterial'
import type { AttributeLocations } from './AttributeLocations'
import type { Device } from './Device'
import { Fence } from './Fence'
import { Program, startLinking } from './Program'
import { type ProgramHeaders, programHeaders, type Variant } from './programHeaders'

const COMPLETION_STATUS_KHR = 0x91b1
/** Milliseconds after which a program that is not linked yet is waited for in the ordinary way. */
const MOST_PATIENCE = 5000

interface Started {
  headers: ProgramHeaders
  handle: WebGLProgram
  /** Only an effect needs it, which a picture can do without. */
  isExtra: boolean
}

interface Held {
  program: Program
  /** Of the material. */
  version: number
}

/**
 * Finds the program for a material as it is drawn now. A material keeps one for each way in which it was drawn, so
 * that going back and forth compiles nothing. A program goes with the last material that holds it.
 */
export class Programs {
  private readonly cache = new Map<string, Program>()
  /** Linked ahead, and not drawn with yet. */
  private readonly started = new Map<string, Started>()
  private lastStart = 0
  /** Stands behind them in the line of commands. */
  private fence: Fence | undefined
  private readonly held = new WeakMap<ViewerMaterial, Map<number, Held>>()
  /** Texts are compared by number: they are long. */
  private readonly numbers = new WeakMap<ShaderRecord, number>()
  private shaderCount = 0

  constructor(
    private readonly device: Device,
    private readonly locations: AttributeLocations,
  ) {}

  get count(): number {
    return this.cache.size
  }

  programOf(material: ViewerMaterial, variant: Variant): Program {
    const programs = this.held.get(material) ?? this.register(material)
    const key = keyOf(variant)
    const known = programs.get(key)
    if (known?.version === material.version) return known.program
    const program = this.find(material, variant)
    program.usedTimes++
    programs.set(key, { program, version: material.version })
    if (known) this.letGo(known.program)
    return program
  }

  /** Lets the driver link the program that `programOf` will answer, so that nobody waits for it then. */
  start(material: ViewerMaterial, variant: Variant, isExtra = false): { code: string; isNew: boolean } {
    const { shader } = material
    const headers = programHeaders(material, variant, this.device)
    const code = `${this.numberOf(shader)}\n${headers.vertex}\n${headers.fragment}`
    const started = this.started.get(code)
    if (started) started.isExtra &&= isExtra
    if (started || this.cache.has(code)) return { code, isNew: false }
    this.lastStart = performance.now()
    this.fence = undefined
    const handle = startLinking(this.device.gl, this.locations, shader, headers)
    this.started.set(code, { headers, handle, isExtra })
    return { code, isNew: true }
  }

  /**
   * Whether the driver is still at work on some of them. When it has ended, all are asked for their uniforms: that costs
   * least now, since each question waits for whatever the GPU has to do. A driver that can't tell is not waited for.
   */
  isLinking(withExtras = true): boolean {
    const wanted = [...this.started].filter(([, { isExtra }]) => withExtras || !isExtra)
    if (wanted.length === 0 || performance.now() > this.lastStart + MOST_PATIENCE) return false
    if (this.isBusyWith(wanted.map(([, { handle }]) => handle))) return true
    const { gl } = this.device
    const inUse = gl.getParameter(gl.CURRENT_PROGRAM)
    for (const [code] of wanted) this.take(code)
    gl.useProgram(inUse)
    return false
  }

  private isBusyWith(handles: readonly WebGLProgram[]): boolean {
    const { gl } = this.device
    if (this.device.has('KHR_parallel_shader_compile')) {
      return handles.some((handle) => !gl.getProgramParameter(handle, COMPLETION_STATUS_KHR))
    }
    this.fence ??= new Fence(this.device)
    return !this.fence.isPassed()
  }

  private register(material: ViewerMaterial): Map<number, Held> {
    if (!(material instanceof ViewerMaterial)) throw new Error('The renderer draws only its own materials.')
    const programs = new Map<number, Held>()
    this.held.set(material, programs)
    material.addEventListener('dispose', this.release)
    return programs
  }

  private readonly release = ({ target }: { target: ViewerMaterial }): void => {
    if (this.device.isLost) return
    for (const { program } of this.held.get(target)?.values() ?? []) this.letGo(program)
    this.held.delete(target)
  }

  private find(material: ViewerMaterial, variant: Variant): Program {
    const { code } = this.start(material, variant)
    return this.cache.get(code) ?? this.take(code)
  }

  /** Waits for a program that was started. */
  private take(code: string): Program {
    const { headers, handle } = this.started.get(code) as Started
    const program = new Program(this.device, headers, code, handle)
    this.started.delete(code)
    this.cache.set(code, program)
    return program
  }

  private letGo(program: Program): void {
    if (--program.usedTimes > 0) return
    this.cache.delete(program.code)
    this.device.gl.deleteProgram(program.handle)
  }

  private numberOf(shader: ShaderRecord): number {
    const known = this.numbers.get(shader) ?? ++this.shaderCount
    this.numbers.set(shader, known)
    return known
  }
}

function keyOf({ cutplanes, normals, hasParts, hasPaints, illumination }: Variant): number {
  const kind = normals === 'packed' ? 2 : normals === 'vector' ? 1 : 0
  const parts = Number(hasParts) + Number(hasPaints)
  return ((illumination.key * 3 + kind) * 3 + parts) * 256 + cutplanes
}
