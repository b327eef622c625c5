/*
 * Keeps small HTML elements on the screen at points of the model. Showing, writing and hiding
 * decide which labels are wanted and what they say; placing projects their anchors and moves the
 * elements. Sizes are read from the page when a label is shown or written, so placing can follow
 * each camera movement on stored sizes alone. Showing sets no position, so placing has to come
 * after it. Elements are made on first use and stay until release.
 */
import '../../ui/icons/icons.css'
import './measure.css'
import type { Viewer3D } from '../../core/Viewer3D'
import { worldToViewport } from '../../engine/Picking'
import { element } from '../../foundation/dom'
import { Vector3 } from '../../foundation/three'

/** In the order in which labels give way: a later one moves aside. */
const LABELS = {
  xyz: 'measure-length',
  x: 'kelv-icon-axis-x measure-label-axis measure-label-axis-x',
  y: 'kelv-icon-axis-y measure-label-axis measure-label-axis-y',
  z: 'kelv-icon-axis-z measure-label-axis measure-label-axis-z',
  angle: 'measure-length',
  first: 'measure-label kelv-icon-first',
  second: 'measure-label kelv-icon-second',
}
export type LabelName = keyof typeof LABELS

/**
 * What isShown holds is the caller's wish; whether the element is seen depends also on the camera
 * and on the switch for all labels.
 */
interface Label {
  element: HTMLElement
  anchor: Vector3
  isShown: boolean
  width: number
  height: number
}

/** Pixels to the right of the anchor, and below it. */
const OFFSET = 5

/**
 * Scratch vectors for isInFront, overwritten by each perspective check.
 */
const toAnchor = new Vector3()
const eye = new Vector3()

/** Small texts over the picture that stay with points of the model. */
export class Labels {
  private readonly labels = new Map<LabelName, Label>()
  private isVisible = true

  constructor(private readonly viewer: Viewer3D) {}

  /** Without a text it is an icon. */
  show(name: LabelName, anchor: Vector3, text?: string): void {
    const label = this.labels.get(name) ?? this.make(name)
    label.anchor.copy(anchor)
    label.isShown = true
    // Comes before measuring, because an element that is not displayed has an offsetWidth of 0.
    label.element.classList.add('visible')
    if (text === undefined) this.measure(label)
    else this.write(name, text)
  }

  write(name: LabelName, text: string): void {
    const label = this.labels.get(name)
    if (!label?.isShown) return
    label.element.textContent = text
    this.measure(label)
  }

  hide(...names: LabelName[]): void {
    for (const name of names) {
      const label = this.labels.get(name)
      if (!label) continue
      label.isShown = false
      label.element.classList.remove('visible')
    }
  }

  /** After each change of the view. Reads nothing from the page. */
  place(): void {
    // Boxes already placed stay where they are. Who gives way follows the key order of LABELS, not
    // the order of the calls to show.
    const placed: { left: number; top: number; width: number; height: number }[] = []
    for (const name of Object.keys(LABELS) as LabelName[]) {
      const label = this.labels.get(name)
      if (!label?.isShown) continue
      const isSeen = this.isVisible && this.isInFront(label.anchor)
      label.element.classList.toggle('visible', isSeen)
      if (!isSeen) continue
      const box = { ...this.pointOf(label.anchor), width: label.width, height: label.height }
      for (const other of placed) box.left += stepAside(box, other)
      placed.push(box)
      label.element.style.transform = `translate(${box.left}px, ${box.top}px)`
    }
  }

  setVisible(isVisible: boolean): void {
    // The wishes in isShown stay untouched, so the same labels come back later.
    this.isVisible = isVisible
    this.place()
  }

  release(): void {
    for (const label of this.labels.values()) label.element.remove()
    this.labels.clear()
    // Otherwise labels made after a release would stay hidden if they had been switched off before
    // it.
    this.isVisible = true
  }

  private make(name: LabelName): Label {
    const label = {
      element: element('div', LABELS[name]),
      anchor: new Vector3(),
      isShown: false,
      width: 0,
      height: 0,
    }
    this.labels.set(name, label)
    this.viewer.container.append(label.element)
    return label
  }

  private measure(label: Label): void {
    label.width = label.element.offsetWidth
    label.height = label.element.offsetHeight
  }

  /** What is behind the camera would appear mirrored on the screen. */
  private isInFront(point: Vector3): boolean {
    const { position, target, isPerspective } = this.viewer.getCamera()
    // A positive dot product means less than 90 degrees between the view direction and the point.
    // Without perspective the test is skipped.
    return !isPerspective || toAnchor.subVectors(point, position).dot(eye.subVectors(target, position)) > 0
  }

  private pointOf(point: Vector3): { left: number; top: number } {
    // Both run from -1 to 1, with y upwards. At 800 x 600 pixels, x = 0.5 and y = 0.5 give left
    // 600 + 5 and top 150 + 5.
    const { x, y } = worldToViewport(this.viewer.getCamera(), point)
    const { width, height } = this.viewer.navigation.getScreenViewport()
    return {
      left: Math.round(((x + 1) / 2) * width) + OFFSET,
      top: Math.round(((1 - y) / 2) * height) + OFFSET,
    }
  }
}

interface Rectangle {
  left: number
  top: number
  width: number
  height: number
}

/** How far a label has to go sideways, by the shorter way, to lie beside another one. */
function stepAside(label: Rectangle, other: Rectangle): number {
  // A label at 100, 40 wide, against one at 120, 50 wide: 20 pixels to the left or 70 to the
  // right, so it moves by -20 and the two just touch.
  const toLeft = label.left + label.width - other.left
  const toRight = other.left + other.width - label.left
  const isApart =
    toLeft < 0 || toRight < 0 || label.top > other.top + other.height || label.top + label.height < other.top
  if (isApart) return 0
  return toLeft < toRight ? -toLeft : toRight
}
