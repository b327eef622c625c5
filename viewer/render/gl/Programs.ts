import type { ShaderRecord } from '../ShaderRecord'
import { ViewerMaterial } from '../ViewerMaterial'
import type { AttributeLocations } from './AttributeLocations'
import type { Device } from './Device'
import { Program } from './Program'
import { programHeaders, type Variant } from './programHeaders'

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
    const headers = programHeaders(material, variant, this.device)
    const code = `${this.numberOf(material.shader)}\n${headers.vertex}\n${headers.fragment}`
    const known = this.cache.get(code)
    if (known) return known
    const made = new Program(this.device, this.locations, material.shader, headers, code)
    this.cache.set(code, made)
    return made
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
