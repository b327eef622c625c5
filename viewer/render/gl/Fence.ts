import type { Device } from './Device'

/** Stands in the line of what the GPU has been given. WebGL 1 has none: there it counts as passed. */
export class Fence {
  private sync: WebGLSync | null = null

  constructor(private readonly device: Pick<Device, 'gl' | 'isWebGL2'>) {
    const { gl, isWebGL2 } = device
    if (!isWebGL2) return
    this.sync = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
    gl.flush()
  }

  /** Whether the GPU has done all that came before. A page learns of it only between two of its tasks. */
  isPassed(): boolean {
    const { sync } = this
    const { gl } = this.device
    if (!sync) return true
    if (gl.getSyncParameter(sync, gl.SYNC_STATUS) !== gl.SIGNALED) return false
    gl.deleteSync(sync)
    this.sync = null
    return true
  }
}
