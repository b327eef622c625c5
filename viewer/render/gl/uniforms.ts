import { Color } from '../../foundation/three'

/** One uniform that a linked program really reads. */
export interface ActiveUniform {
  name: string
  /** `FLOAT_VEC3` and the like. */
  type: number
  location: WebGLUniformLocation
  /** Texture unit of a sampler, else -1. */
  unit: number
  /** What was sent last. */
  held?: unknown
}

interface Writable {
  toArray(target: Float32Array, offset: number): unknown
}

/** By length: numbers go to the GPU without a new array. */
const scratch = new Map<number, Float32Array>()

/** Reads the program's uniforms and gives each sampler a unit of its own, once and for all. */
export function activeUniforms(gl: WebGL2RenderingContext, program: WebGLProgram): ActiveUniform[] {
  const count: number = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS)
  const uniforms: ActiveUniform[] = []
  let units = 0
  for (let i = 0; i < count; i++) {
    const info = gl.getActiveUniform(program, i) as WebGLActiveInfo
    const location = gl.getUniformLocation(program, info.name)
    if (!location) continue
    const isSampler = info.type === gl.SAMPLER_2D || info.type === gl.SAMPLER_CUBE
    const name = info.name.replace('[0]', '')
    uniforms.push({ name, type: info.type, location, unit: isSampler ? units : -1 })
    if (isSampler) gl.uniform1i(location, units++)
  }
  return uniforms
}

/**
 * Sends a number, a vector, a colour, a matrix, a list of these, or plain numbers. What the program holds already stays
 * there: most materials that follow each other differ in one colour.
 */
export function sendUniform(gl: WebGL2RenderingContext, uniform: ActiveUniform, value: unknown): void {
  const { type, location } = uniform
  if (value === null || value === undefined) return
  if (typeof value !== 'object') {
    if (value === uniform.held) return
    uniform.held = value
    if (type === gl.FLOAT) gl.uniform1f(location, value as number)
    else gl.uniform1i(location, value as number)
    return
  }
  const numbers = numbersOf(value, sizeOf(gl, type))
  if (numbers.length === 0 || isHeld(uniform, numbers)) return
  if (type === gl.FLOAT) gl.uniform1fv(location, numbers)
  else if (type === gl.FLOAT_VEC2) gl.uniform2fv(location, numbers)
  else if (type === gl.FLOAT_VEC3) gl.uniform3fv(location, numbers)
  else if (type === gl.FLOAT_VEC4) gl.uniform4fv(location, numbers)
  else if (type === gl.FLOAT_MAT3) gl.uniformMatrix3fv(location, false, numbers)
  else if (type === gl.FLOAT_MAT4) gl.uniformMatrix4fv(location, false, numbers)
  else throw new Error(`The uniform ${uniform.name} has a type that is never sent.`)
}

/** Remembers the numbers, and answers whether they are the same as before. */
function isHeld(uniform: ActiveUniform, numbers: Float32List): boolean {
  const { length } = numbers
  let held = uniform.held as Float32Array | undefined
  let isSame = held?.length === length
  if (!held || !isSame) uniform.held = held = new Float32Array(length)
  for (let i = 0; i < length; i++) {
    if (held[i] === numbers[i]) continue
    held[i] = numbers[i]
    isSame = false
  }
  return isSame
}

function numbersOf(value: object, size: number): Float32List {
  if (ArrayBuffer.isView(value)) return value as Float32Array
  if (!Array.isArray(value)) return write(value as Writable, scratchOf(size), 0)
  if (typeof value[0] === 'number') return value
  const numbers = scratchOf(value.length * size)
  for (let i = 0; i < value.length; i++) write(value[i], numbers, i * size)
  return numbers
}

function write(value: Writable, numbers: Float32Array, at: number): Float32Array {
  if (value instanceof Color) {
    // The most frequent kind. Through the function that serves all arrays, each number would become an object.
    numbers[at] = value.r
    numbers[at + 1] = value.g
    numbers[at + 2] = value.b
  } else {
    value.toArray(numbers, at)
  }
  return numbers
}

function sizeOf(gl: WebGL2RenderingContext, type: number): number {
  if (type === gl.FLOAT_VEC2) return 2
  if (type === gl.FLOAT_VEC3) return 3
  if (type === gl.FLOAT_VEC4) return 4
  if (type === gl.FLOAT_MAT3) return 9
  return type === gl.FLOAT_MAT4 ? 16 : 1
}

function scratchOf(length: number): Float32Array {
  const known = scratch.get(length)
  if (known) return known
  const made = new Float32Array(length)
  scratch.set(length, made)
  return made
}
