/*
 * Computes on the GPU with a float texture as input and another as output, both one pixel high and
 * as wide as there are inputs. A program is built around the expression, one triangle runs it for
 * each pixel, and the floats are read back. Each call makes a context of its own and gives it up
 * at the end.
 */
import { withChunks } from './chunks'

type Vec4 = readonly number[]

/**
 * For tests: runs a GLSL expression of `vec4 v` on the GPU, one pixel for each input, and answers what it gave.
 * Input `i` is computed at window position (i + 0.5, 0.5).
 */
export function evaluate(
  kind: 'webgl' | 'webgl2',
  declarations: string,
  expression: string,
  inputs: readonly Vec4[],
): number[][] {
  const canvas = document.createElement('canvas')
  const gl = canvas.getContext(kind) as WebGL2RenderingContext
  // Float textures, and drawing into them, have to be switched on by name. A name that the context
  // doesn't know just gives null.
  for (const name of ['OES_texture_float', 'WEBGL_color_buffer_float', 'EXT_color_buffer_float'])
    gl.getExtension(name)
  const width = inputs.length
  const isTwo = kind === 'webgl2'

  const program = gl.createProgram()
  // A version line has to be the very first thing in a GLSL text, so it goes directly before the
  // source.
  const version = isTwo ? '#version 300 es\n' : ''
  const compile = (type: number, source: string) => {
    const shader = gl.createShader(type) as WebGLShader
    gl.shaderSource(shader, version + source)
    gl.compileShader(shader)
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader) ?? '')
    gl.attachShader(program, shader)
  }
  // Lets one fragment text serve both GLSL versions.
  const names = isTwo
    ? '#define texture2D texture\nout highp vec4 OUT_COLOR;'
    : '#define OUT_COLOR gl_FragColor'
  compile(
    gl.VERTEX_SHADER,
    `${isTwo ? 'in' : 'attribute'} vec2 at; void main() { gl_Position = vec4(at, 0.0, 1.0); }`,
  )
  compile(
    gl.FRAGMENT_SHADER,
    `precision highp float;
precision highp int;
${names}
uniform highp sampler2D inputs;
${withChunks(declarations)}
void main() {
  vec4 v = texture2D(inputs, vec2(gl_FragCoord.x / ${width}.0, 0.5));
  OUT_COLOR = vec4(${expression});
}`,
  )
  // Takes effect at linking, so it has to come before linkProgram.
  gl.bindAttribLocation(program, 0, 'at')
  gl.linkProgram(program)
  gl.useProgram(program)

  // NEAREST gives the exact input and needs no extension for filtering floats; with CLAMP_TO_EDGE,
  // WebGL 1 also takes widths that are no power of two.
  const texture = (unit: number, data: Float32Array | null) => {
    const made = gl.createTexture()
    gl.activeTexture(gl.TEXTURE0 + unit)
    gl.bindTexture(gl.TEXTURE_2D, made)
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.NEAREST)
    for (const wrap of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T])
      gl.texParameteri(gl.TEXTURE_2D, wrap, gl.CLAMP_TO_EDGE)
    gl.texImage2D(gl.TEXTURE_2D, 0, isTwo ? gl.RGBA32F : gl.RGBA, width, 1, 0, gl.RGBA, gl.FLOAT, data)
    return made
  }
  texture(0, Float32Array.from(inputs.flatMap(([x, y = 0, z = 0, w = 0]) => [x, y, z, w])))
  // Made on unit 1, so that the inputs stay bound to unit 0, which a sampler reads when nobody
  // sets it.
  const target = texture(1, null)
  gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer())
  gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, target, 0)
  gl.viewport(0, 0, width, 1)
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  // One triangle that reaches beyond the viewport and covers all of it.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
  gl.drawArrays(gl.TRIANGLES, 0, 3)
  const pixels = new Float32Array(width * 4)
  gl.readPixels(0, 0, width, 1, gl.RGBA, gl.FLOAT, pixels)
  const error = gl.getError()
  if (error !== 0) throw new Error(`GL error ${error}`)
  // Browsers allow a limited number of live contexts. The pixels have been copied out by now.
  gl.getExtension('WEBGL_lose_context')?.loseContext()
  return inputs.map((_, i) => [...pixels.subarray(i * 4, i * 4 + 4)])
}
