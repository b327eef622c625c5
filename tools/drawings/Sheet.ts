import type { Flat } from '../buildings/Solid'
import { type Glyph, type Lettering, letters } from './letters'

/** How something is drawn, and what it belongs to. */
export interface Ink {
  /** 0xRRGGBB */
  color: number
  /** Of lines, in millimetres of paper; 0 is as thin as the screen can. */
  weight: number
  /** What has none is always shown. */
  layer?: string
  object?: number
}

export type Figure =
  | { kind: 'line'; places: Flat[] }
  /** Three indices a triangle. */
  | { kind: 'area'; places: Flat[]; triangles: number[] }
  | { kind: 'circle' | 'disc'; at: Flat; radius: number }
  | { kind: 'arc'; at: Flat; radius: number; start: number; end: number }
  | { kind: 'ellipse'; at: Flat; radii: Flat; tilt: number }
  /** As large as its line is wide. */
  | { kind: 'dot'; at: Flat }
  | { kind: 'text'; text: string; at: Flat; size: number; glyphs: Glyph[] }
  /** `at` is its upper left corner. */
  | { kind: 'image'; at: Flat; width: number; height: number; image: string }

/** What lies where, in millimetres from the lower left corner of the paper; later ones lie over earlier ones. */
export type Shape = Ink & Figure & { object: number; viewport: number }

export interface Viewport {
  /** Millimetres of paper for a metre. */
  scale: number
  /** Of the building's origin, on paper. */
  origin: Flat
  /** Lower left and upper right corner on paper. */
  clip: readonly [Flat, Flat]
}

/** A sheet of paper and all that is drawn on it. */
export class Sheet {
  readonly shapes: Shape[] = []
  /** The first has the number 1; 0 is the paper itself. */
  readonly viewports: Viewport[] = []
  readonly paper = new View(this, 0, 1, [0, 0])

  constructor(
    readonly width: number,
    readonly height: number,
    /** By the numbers under which the file knows them. */
    readonly layers: Record<number, string>,
  ) {}

  /** What belongs to the paper has to be drawn before: a file never returns to it. */
  view(viewport: Viewport): View {
    return new View(this, this.viewports.push(viewport), viewport.scale, viewport.origin)
  }
}

/** Draws in units of its own: metres in a viewport, millimetres on paper. */
export class View {
  constructor(
    private readonly sheet: Sheet,
    private readonly number: number,
    private readonly scale: number,
    private readonly origin: Flat,
  ) {}

  /** The same part of the sheet in millimetres of paper. */
  get onPaper(): View {
    return new View(this.sheet, this.number, 1, [0, 0])
  }

  place([x, y]: Flat): Flat {
    return [this.origin[0] + this.scale * x, this.origin[1] + this.scale * y]
  }

  line(ink: Ink, ...places: Flat[]): void {
    this.draw(ink, { kind: 'line', places: places.map((place) => this.place(place)) })
  }

  ring(ink: Ink, places: readonly Flat[]): void {
    this.line(ink, ...places, places[0])
  }

  area(ink: Ink, places: readonly Flat[], triangles: number[]): void {
    this.draw(ink, { kind: 'area', places: places.map((place) => this.place(place)), triangles })
  }

  circle(ink: Ink, at: Flat, radius: number, filled = false): void {
    const kind = filled ? 'disc' : 'circle'
    this.draw(ink, { kind, at: this.place(at), radius: this.scale * radius })
  }

  arc(ink: Ink, at: Flat, radius: number, start: number, end: number): void {
    this.draw(ink, { kind: 'arc', at: this.place(at), radius: this.scale * radius, start, end })
  }

  ellipse(ink: Ink, at: Flat, [major, minor]: Flat, tilt: number): void {
    const radii: Flat = [this.scale * major, this.scale * minor]
    this.draw(ink, { kind: 'ellipse', at: this.place(at), radii, tilt })
  }

  dot(ink: Ink, at: Flat): void {
    this.draw(ink, { kind: 'dot', at: this.place(at) })
  }

  /** The size is in millimetres of paper, whatever the scale. */
  text(ink: Ink, text: string, at: Flat, lettering: Lettering): void {
    const place = this.place(at)
    const glyphs = letters(text, place, lettering)
    this.draw(ink, { kind: 'text', text, at: place, size: lettering.size, glyphs })
  }

  image(ink: Ink, image: string, at: Flat, width: number, height: number): void {
    this.draw(ink, { kind: 'image', image, at: this.place(at), width, height })
  }

  private draw({ color, weight, layer, object = 0 }: Ink, figure: Figure): void {
    this.sheet.shapes.push({ ...figure, color, weight, layer, object, viewport: this.number })
  }
}
