import { element } from '../../foundation/dom'
import { Object3D, Vector3 } from '../../foundation/three'
import { CAMERA_CHANGE_EVENT } from '../../shared/eventNames'
import { Animation, blend, type KeySpan, type TrackOwner } from './Animation'
import type { AnimationTrack, KeyField } from './animationDocument'

/** Pixels that the icon stands above its point. */
const ICON_RISE = 24

const icon = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="32" height="32"><path d="M2 2h26v16H10l-8 6z" fill="${colour}" stroke="#fff" stroke-width="2"/></svg>`,
  )}`
const ICON = icon('#0c6e72')
const ATTACHED_ICON = icon('#d9822b')

const place = new Vector3()

/** A label over the model that follows its point. A tap on its icon shows the text. */
export class AnnotationAnimation extends Animation {
  protected readonly keyTypes = ['pos', 'text', 'vis'] as const
  private readonly anchor = new Object3D()
  private readonly container = element('div')
  private readonly label = element('div')
  private readonly image = element('img')
  private readonly follow = () => this.updateText(this.anchor.position, this.label.textContent ?? '')

  constructor(data: AnimationTrack, animator: TrackOwner) {
    super(data, animator)
    const { container, label, image } = this
    // For the host page's style sheet. The track itself never looks anything up by a name from a file.
    container.id = data.name ?? ''
    label.id = `${container.id}-txt`
    image.id = `${container.id}-img`
    container.className = 'kelv-annotation'
    container.style.visibility = 'hidden'
    label.hidden = true
    image.src = data.custom?.att === 1 ? ATTACHED_ICON : ICON
    container.append(label, image)
    container.onclick = () => {
      label.hidden = !label.hidden
    }
    this.attach()
  }

  override play(startTime?: number): void {
    this.attach()
    super.play(startTime)
  }

  override stop(): void {
    super.stop()
    this.container.remove()
    this.viewer.api.removeEventListener(CAMERA_CHANGE_EVENT, this.follow)
  }

  /** Text is shown as text; the place is in the world. */
  updateText(position: Vector3, text: string): void {
    const { camera, canvas } = this.viewer
    camera.updateMatrixWorld()
    place.copy(position).applyMatrix4(camera.matrixWorldInverse)
    // A point behind the eye would come out in the middle of the view.
    this.container.hidden = camera.isPerspective && place.z >= 0
    place.applyMatrix4(camera.projectionMatrix)
    const x = ((place.x + 1) / 2) * canvas.clientWidth + canvas.offsetLeft
    const y = ((1 - place.y) / 2) * canvas.clientHeight + canvas.offsetTop
    this.label.textContent = text
    this.label.style.translate = `${x}px ${y}px`
    this.image.style.translate = `${x}px ${y - ICON_RISE}px`
  }

  protected applyField(field: KeyField, { from, to, share, step }: KeySpan): void {
    if (field === 'pos') blend(this.anchor.position, from.pos, to.pos, share)
    else if (field === 'text') this.label.textContent = step.text ?? ''
    else this.container.style.visibility = step.vis === 1 ? 'visible' : 'hidden'
  }

  protected override finish(): void {
    this.follow()
  }

  protected override waitsForStart(): boolean {
    this.container.style.visibility = 'hidden'
    return true
  }

  private attach(): void {
    if (this.container.isConnected) return
    this.viewer.api.container.append(this.container)
    this.viewer.api.addEventListener(CAMERA_CHANGE_EVENT, this.follow)
  }
}
