/*
 * Tries out what the browser under test has to offer: drawing in both versions of WebGL, and
 * running the built worker script from a blob. The two tests share nothing; `pixel` reads back
 * single pixels for the first.
 */
import workerScript from 'virtual:worker-script'
import { expect, test } from 'vitest'

test.each(['webgl', 'webgl2'])('%s draws a triangle', (kind) => {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 64
  const gl = canvas.getContext(kind) as WebGLRenderingContext
  const program = gl.createProgram()
  for (const [type, source] of [
    [gl.VERTEX_SHADER, 'attribute vec2 at; void main() { gl_Position = vec4(at, 0.0, 1.0); }'],
    [gl.FRAGMENT_SHADER, 'void main() { gl_FragColor = vec4(0.0, 1.0, 0.0, 1.0); }'],
  ] as const) {
    const shader = gl.createShader(type) as WebGLShader
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  gl.useProgram(program)
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  // The corners cover the lower left half. On 64 by 64 pixels the slanted edge runs where x + y =
  // 64, so (8, 8) is green and (56, 56) stays empty.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1]), gl.STATIC_DRAW)
  gl.enableVertexAttribArray(0)
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
  gl.drawArrays(gl.TRIANGLES, 0, 3)

  expect(pixel(gl, 8, 8)).toEqual([0, 255, 0, 255])
  expect(pixel(gl, 56, 56)).toEqual([0, 0, 0, 0])
})

test('the built worker answers', async () => {
  const worker = new Worker(URL.createObjectURL(new Blob([workerScript], { type: 'text/javascript' })))
  const answer = new Promise((resolve) => {
    worker.onmessage = (event) => resolve(event.data)
  })
  // Empty data will do, as only the arrival of an answer counts, not what it says.
  worker.postMessage({ operation: 'PARSE_Q2D', url: '', data: new Uint8Array() })
  expect(await answer).toBeTruthy()
  worker.terminate()
})

function pixel(gl: WebGLRenderingContext, x: number, y: number): number[] {
  const rgba = new Uint8Array(4)
  gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, rgba)
  return [...rgba]
}
