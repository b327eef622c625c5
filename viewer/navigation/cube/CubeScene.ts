import { loadPicture } from '../../foundation/loadPicture'
import {
  BoxGeometry,
  BufferGeometry,
  type CubeTexture,
  Float32BufferAttribute,
  type Material,
  MathUtils,
  Mesh,
  PerspectiveCamera,
  PlaneGeometry,
  Ray,
  Scene,
  type Texture,
  type Vector2,
  Vector3,
} from '../../foundation/three'
import { BasicMaterial } from '../../render/BasicMaterial'
import type { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { ShaderMaterial } from '../../render/ShaderMaterial'
import type { Sampled } from '../../render/ShaderRecord'
import type { CubeOrientation } from '../cubeViews'
import { CONTROLS, type Control, type ControlName, controlAt, type WantedControls } from './controls'
import labelsFragment from './labels.frag.glsl?raw'
import labelsVertex from './labels.vert.glsl?raw'
import { regionAt, regionGeometry } from './regions'

/** Edge of the labelled box. */
export const CUBE_SIZE = 200
const SHADOW_AT = -120
const PLAIN = 0xdddddd
const HIGHLIGHT = 0x00afff
/** From the controls' camera to their plane. */
const CONTROLS_AWAY = 500

/** Turns that make the arrow that points down point at the cube from its side. */
const ARROWS: Record<CubeOrientation, [x: number, y: number, turn: number]> = {
  up: [0, 200, 0],
  down: [0, -200, Math.PI],
  right: [200, 0, -Math.PI / 2],
  left: [-200, 0, Math.PI / 2],
}

interface Icon {
  control: Control
  mesh: Mesh<BufferGeometry, BasicMaterial>
  plain: Texture
  highlighted: Map<ControlName, Texture>
}

/** What belongs to the present moment: arrows and icons stand there only when they are of use. */
export interface ShownControls {
  arrows: boolean
  icons: boolean
  wanted: WantedControls
}

/**
 * All that is drawn of the cube, in two scenes: the cube itself, which turns, and the controls around it. Things are
 * drawn in their order, each over those before it: without depth, and all as transparent ones.
 */
export class CubeScene {
  /** Looks at the cube as the viewer's camera looks at the model. x is the world's right and y its up. */
  readonly camera = new PerspectiveCamera(45, 1, 1, 2000)
  private readonly controlCamera = new PerspectiveCamera(70, 1, 1, 10000)
  private readonly cube = new Scene()
  private readonly controls = new Scene()

  private readonly labels = new ShaderMaterial(
    {
      uniforms: { labels: { value: null as Sampled } },
      vertexShader: labelsVertex,
      fragmentShader: labelsFragment,
    },
    PAINTED,
  )
  private readonly border: Icon['mesh']
  private readonly region: Mesh
  private readonly regions = new Map<string, BufferGeometry>()
  private readonly plainArrow = paint(PLAIN, 1, true)
  private readonly highlightedArrow = paint(HIGHLIGHT, 1, true)
  private readonly arrows = new Map<ControlName, Mesh>()
  private readonly icons: Icon[]
  private highlighted: { region: string | null; control: ControlName | null } = {
    region: null,
    control: null,
  }

  /** `redraw` runs whenever a picture has arrived. */
  constructor(private readonly redraw: () => void) {
    this.controlCamera.position.z = CONTROLS_AWAY
    const shadow = mesh(new PlaneGeometry(CUBE_SIZE, CUBE_SIZE).rotateX(-Math.PI / 2), paint(0, 0.5))
    shadow.position.y = SHADOW_AT
    const box = mesh(cubeOf(CUBE_SIZE), this.labels)
    this.border = mesh(cubeOf(CUBE_SIZE + 1), paint(0xffffff))
    this.border.material.map = loadPicture('CXedge1', redraw)
    this.region = mesh(new BufferGeometry(), paint(HIGHLIGHT, 0.3))
    this.region.visible = false
    this.cube.add(shadow, box, this.border, this.region)

    const triangle = arrowGeometry()
    for (const [name, [x, y, turn]] of Object.entries(ARROWS)) {
      const arrow = mesh(triangle, this.plainArrow as Material)
      arrow.position.set(x, y, 0)
      arrow.rotation.z = turn
      this.arrows.set(name as CubeOrientation, arrow)
    }
    this.icons = CONTROLS.filter(({ picture }) => picture).map((control) => this.iconOf(control))
    this.controls.add(...this.arrows.values(), ...this.icons.map(({ mesh }) => mesh))
  }

  /** Width ÷ height. */
  setAspect(aspect: number): void {
    for (const camera of [this.camera, this.controlCamera]) {
      camera.aspect = aspect
      camera.updateProjectionMatrix()
    }
  }

  /** Both in the cube's own frame. */
  look(direction: Vector3, up: Vector3, distance: number): void {
    this.camera.position.copy(direction).setLength(-distance)
    this.camera.up.copy(up)
    this.camera.lookAt(0, 0, 0)
    this.camera.updateMatrixWorld()
  }

  setLabels(labels: CubeTexture): void {
    const { uniforms } = this.labels
    ;(uniforms.labels.value as Texture | null)?.dispose()
    uniforms.labels.value = labels
    this.redraw()
  }

  /** Places are those of the camera: from -1 to 1, y up. */
  regionAt(place: Vector2): string | null {
    const { position } = this.camera
    const towards = new Vector3(place.x, place.y, 0.5).unproject(this.camera).sub(position)
    return regionAt(new Ray(position, towards.normalize()))
  }

  controlAt({ x, y }: Vector2, wanted: WantedControls): ControlName | null {
    const { fov, aspect } = this.controlCamera
    const halfHeight = CONTROLS_AWAY * Math.tan(MathUtils.degToRad(fov / 2))
    return controlAt(x * halfHeight * aspect, y * halfHeight, wanted)
  }

  /** Shows what a click would hit. */
  highlight(region: string | null, control: ControlName | null): void {
    if (region === this.highlighted.region && control === this.highlighted.control) return
    this.highlighted = { region, control }
    this.region.visible = region !== null
    if (region !== null) {
      const geometry = this.regions.get(region) ?? regionGeometry(region)
      this.regions.set(region, geometry)
      this.region.geometry = geometry
    }
    for (const [name, arrow] of this.arrows) {
      arrow.material = name === control ? this.highlightedArrow : this.plainArrow
    }
    for (const { mesh, plain, highlighted } of this.icons) {
      const picture = control && highlighted.get(control)
      mesh.material.map = picture && isThere(picture) ? picture : plain
      mesh.material.needsUpdate = true
    }
    this.redraw()
  }

  draw(renderer: GlimmetWebGLRenderer, { arrows, icons, wanted }: ShownControls): void {
    this.border.visible = isThere(this.border.material.map)
    for (const arrow of this.arrows.values()) arrow.visible = arrows
    for (const { control, mesh } of this.icons) {
      const isOfUse = control.name === 'roll' ? arrows : icons
      mesh.visible = isOfUse && (!control.wanted || wanted[control.wanted]) && isThere(mesh.material.map)
    }
    renderer.clear()
    renderer.render(this.cube, this.camera)
    renderer.render(this.controls, this.controlCamera)
  }

  private iconOf(control: Control): Icon {
    const { x, y, width, height, picture = '', highlights = {} } = control
    const plain = loadPicture(picture, this.redraw)
    const icon = mesh(new PlaneGeometry(width, height), paint(0xffffff))
    icon.position.set(x, y, 0)
    icon.material.map = plain
    const highlighted = Object.entries(highlights).map(
      ([name, file]) => [name as ControlName, loadPicture(file, this.redraw)] as const,
    )
    return { control, mesh: icon, plain, highlighted: new Map(highlighted) }
  }
}

const PAINTED = { transparent: true, depthTest: false, depthWrite: false }

function paint(color: number, opacity = 1, vertexColors = false): BasicMaterial {
  const material = new BasicMaterial({ color, opacity, vertexColors })
  return Object.assign(material, PAINTED)
}

/** Points down. Its dark rim shows on backgrounds of any colour. */
function arrowGeometry(): BufferGeometry {
  const rim = [-30, 0, 0, 0, -30, 0, 30, 0, 0]
  const inner = rim.map((value, i) => (i % 3 === 1 ? 0.6 * value - 4 : 0.6 * value))
  const shades = [...rim.map(() => 0.45), ...inner.map(() => 1)]
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute([...rim, ...inner], 3))
    .setAttribute('color', new Float32BufferAttribute(shades, 3))
}

function cubeOf(size: number): BufferGeometry {
  return new BoxGeometry(size, size, size)
}

function mesh<Kind extends Material>(geometry: BufferGeometry, material: Kind): Mesh<BufferGeometry, Kind> {
  return new Mesh(geometry, material)
}

/** Without its picture a texture would show as a white area. */
function isThere(texture: Texture | null): boolean {
  return texture !== null && texture.version > 0
}
