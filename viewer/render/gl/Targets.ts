import { RenderTarget } from '../RenderTarget'
import type { Device } from './Device'
import type { GlState } from './GlState'

/** One target, several at once, or the canvas. */
export type Destination = RenderTarget | readonly RenderTarget[] | null

const CANVAS: readonly RenderTarget[] = []

interface Framebuffer {
  handle: WebGLFramebuffer
  members: readonly RenderTarget[]
  /** Slots with a texture, one bit each. */
  attached: number
  /** Slots that the next draw reaches. */
  active: number
}

interface Stored {
  texture: WebGLTexture
  /** Its own or the one that it shares. */
  depth: WebGLRenderbuffer | null
  /** One of its own, for clearing, reading and single draws, and one for each set that it is part of. */
  framebuffers: Framebuffer[]
}

/** The GPU side of render targets. A framebuffer is made once for each set that is drawn together, and kept. */
export class Targets {
  /** Textures of targets. */
  count = 0
  private readonly records = new WeakMap<RenderTarget, Stored>()
  private readonly lists = new Map<number, number[]>()
  /** None is the canvas. */
  private current: Framebuffer | null = null

  constructor(
    private readonly device: Device,
    private readonly state: GlState,
  ) {}

  /** Draws go there from now on. */
  use(destination: Destination): void {
    if (this.isCurrent(destination)) return
    this.current = destination && this.framebufferOf([destination].flat())
    this.rebind()
  }

  /** After a look at another target, or when someone else has used the context. */
  rebind(): void {
    const { gl } = this.device
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.current?.handle ?? null)
  }

  /**
   * Tells which slots the next draw writes, one bit each. A program that leaves an active one unwritten would draw
   * nothing at all.
   */
  activate(written: number): void {
    const { current } = this
    const active = current ? current.attached & written : 0
    if (!current || current.active === active) return
    this.device.gl.drawBuffers(this.listOf(active))
    current.active = active
  }

  /** For clearing. */
  activateAll(): void {
    if (this.current) this.activate(this.current.attached)
  }

  /** Whether the device can draw into these at once. */
  works(targets: readonly RenderTarget[]): boolean {
    const { gl } = this.device
    if (!this.device.canCombine(targets)) return false
    const { handle } = this.framebufferOf(targets)
    gl.bindFramebuffer(gl.FRAMEBUFFER, handle)
    const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER)
    this.rebind()
    if (status === gl.FRAMEBUFFER_COMPLETE) return true
    if (targets.length > 1) {
      console.log(`Can't use multiple render targets. Falling back to two passes. ${status}`)
    }
    return false
  }

  /** For shaders that read it, at a unit. */
  bindTexture(unit: number, target: RenderTarget): void {
    const { texture } = this.records.get(target) ?? this.create(target, unit)
    this.state.bindTexture(unit, this.device.gl.TEXTURE_2D, texture)
  }

  /** Rows from the bottom; what lies outside of the target is left as it is. */
  read(
    target: RenderTarget,
    x: number,
    y: number,
    width: number,
    height: number,
    into: Uint8Array | Float32Array,
  ): void {
    const { gl } = this.device
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.framebufferOf([target]).handle)
    const type = into instanceof Float32Array ? gl.FLOAT : gl.UNSIGNED_BYTE
    gl.readPixels(Math.trunc(x), Math.trunc(y), width, height, gl.RGBA, type, into)
    this.rebind()
  }

  /** After a draw into a target that wants them. */
  updateMipmaps(target: RenderTarget): void {
    const { gl } = this.device
    if (!target.generateMipmaps || !this.device.canRepeat(target)) return
    const { texture } = this.records.get(target) ?? this.create(target, 0)
    this.state.editTexture(0, gl.TEXTURE_2D, texture)
    gl.generateMipmap(gl.TEXTURE_2D)
  }

  /** Asked for every part of a picture, and mostly true. */
  private isCurrent(destination: Destination): boolean {
    const members = this.current?.members ?? CANVAS
    if (!destination) return members.length === 0
    if (destination instanceof RenderTarget) return members.length === 1 && members[0] === destination
    return isSameList(members, destination)
  }

  private framebufferOf(targets: readonly RenderTarget[]): Framebuffer {
    const stored = targets.map((target) => this.records.get(target) ?? this.create(target, 0))
    const known = stored[0].framebuffers.find(({ members }) => isSameList(members, targets))
    if (known) return known
    const made = this.attach(targets, stored)
    for (const { framebuffers } of stored) framebuffers.push(made)
    return made
  }

  private attach(members: readonly RenderTarget[], stored: Stored[]): Framebuffer {
    const { gl } = this.device
    const handle = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, handle)
    let attached = 0
    members.forEach(({ holds }, i) => {
      const slot = members.length > 1 ? this.device.slotOf(holds) : 0
      const attachment = gl.COLOR_ATTACHMENT0 + slot
      gl.framebufferTexture2D(gl.FRAMEBUFFER, attachment, gl.TEXTURE_2D, stored[i].texture, 0)
      attached |= 1 << slot
    })
    const depth = stored.find((one) => one.depth)?.depth
    if (depth) {
      const { attachment } = this.device.depthFormat()
      gl.framebufferRenderbuffer(gl.FRAMEBUFFER, attachment, gl.RENDERBUFFER, depth)
    }
    this.rebind()
    // A new framebuffer draws into its first slot only.
    return { handle, members: [...members], attached, active: 1 }
  }

  private create(target: RenderTarget, unit: number): Stored {
    const { gl } = this.device
    const { width, height, texels, isSmooth, generateMipmaps, hasDepth, shareDepthFrom } = target
    const texture = gl.createTexture()
    this.state.editTexture(unit, gl.TEXTURE_2D, texture)
    const { internalFormat, format, type } = this.device.texelsOf(target)
    gl.texImage2D(gl.TEXTURE_2D, 0, internalFormat, width, height, 0, format, type, null)
    const canBlend = texels !== 'float' || this.device.has('OES_texture_float_linear')
    const filter = isSmooth && canBlend ? gl.LINEAR : gl.NEAREST
    const hasMipmaps = generateMipmaps && this.device.canRepeat(target)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, hasMipmaps ? gl.LINEAR_MIPMAP_LINEAR : filter)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE)
    if (hasMipmaps) gl.generateMipmap(gl.TEXTURE_2D)

    const owner = shareDepthFrom && (this.records.get(shareDepthFrom) ?? this.create(shareDepthFrom, unit))
    const depth = owner ? owner.depth : hasDepth ? this.createDepth(width, height) : null
    const stored = { texture, depth, framebuffers: [] }
    this.records.set(target, stored)
    this.count++
    target.addEventListener('dispose', this.release)
    return stored
  }

  private createDepth(width: number, height: number): WebGLRenderbuffer {
    const { gl } = this.device
    const buffer = gl.createRenderbuffer()
    gl.bindRenderbuffer(gl.RENDERBUFFER, buffer)
    gl.renderbufferStorage(gl.RENDERBUFFER, this.device.depthFormat().format, width, height)
    return buffer
  }

  private readonly release = ({ target }: { target: RenderTarget }): void => {
    const stored = this.records.get(target)
    if (!stored || this.device.isLost) return
    const { gl } = this.device
    for (const framebuffer of [...stored.framebuffers]) {
      if (framebuffer === this.current) this.use(null)
      gl.deleteFramebuffer(framebuffer.handle)
      for (const member of framebuffer.members) {
        const others = this.records.get(member)?.framebuffers
        others?.splice(others.indexOf(framebuffer), 1)
      }
    }
    gl.deleteTexture(stored.texture)
    if (stored.depth && !target.shareDepthFrom) gl.deleteRenderbuffer(stored.depth)
    this.records.delete(target)
    this.count--
  }

  private listOf(slots: number): number[] {
    const { gl } = this.device
    const known = this.lists.get(slots)
    if (known) return known
    const list: number[] = []
    for (let slot = 0; slots >> slot !== 0; slot++) {
      list.push((slots >> slot) & 1 ? gl.COLOR_ATTACHMENT0 + slot : gl.NONE)
    }
    this.lists.set(slots, list)
    return list
  }
}

function isSameList(a: readonly RenderTarget[], b: readonly RenderTarget[]): boolean {
  if (a.length !== b.length) return false
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false
  return true
}
