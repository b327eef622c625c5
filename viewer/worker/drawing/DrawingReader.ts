/*
 * Turns the ops of a drawing into meshes and into tables of strings, viewports and clips. OpReader
 * decodes one op at a time, and `act` sorts it by its types: attributes change the shared brush,
 * lines and curves go to the MeshWriter with that brush, and objects gather members until their
 * end op draws or records them. Callers pass bytes to `read` as often as they like, may take
 * meshes in between, and call `finish` before they take the last ones. Reading stops for good at
 * the first op that makes no sense, but what was made before it stays.
 */
import type {
  Clip2D,
  DrawingCounts,
  DrawingManifest,
  DrawingMesh,
  DrawingMetadata,
  Q2D,
  Q2DCumulativeProps,
  Q2DLoadOptions,
  Viewport2D,
} from '../../shared/drawing'
import type { Vector2Record } from '../../shared/vectors'
import { AREA_BORDER, LETTER_BORDER } from '../../shared/vertexLayout2D'
import { InputStream } from '../InputStream'
import { describeDrawing, listImages, pageScaleOf } from './describeDrawing'
import { type Brush, MeshWriter } from './MeshWriter'
import { OpReader, type PageScale } from './OpReader'
import { Q2dDataType, Q2dSemanticType } from './ops'
import { paperOutline, paperShapes } from './paper'

/** A text or a row of numbers. */
type Member = string | Float64Array

/**
 * An object whose end op hasn't come yet. A member's place in the list is its place in `MEMBERS`.
 */
interface OpenObject {
  kind: number
  members: Member[]
  /** Of a text: its place among the strings. */
  textPlace: number
}

const { st_clip, st_font_def, st_polytriangle, st_raster, st_sheet, st_text, st_viewport } = Q2dSemanticType

/** Members have no names in the file: their order says what they are. */
const MEMBERS = new Map<number, readonly string[]>([
  [st_sheet, ['paperColor']],
  [st_viewport, ['units', 'transform']],
  [st_clip, ['contourCounts', 'points']],
  [st_polytriangle, ['points', 'indices', 'colors']],
  [st_raster, ['position', 'width', 'height', 'imageId']],
  [st_text, ['string', 'position', 'height', 'widthScale', 'rotation', 'oblique', 'charWidths']],
  [st_font_def, ['name', 'fullName', 'flags', 'spacing', 'panose']],
])

const NO_OBJECT = 0
/**
 * Texts without an id of their own count down from here: -2, -3 and so on. -1 belongs to the
 * paper.
 */
const FIRST_MADE_UP_ID = -2

/**
 * Reads the ops of a drawing, all at once or frame by frame, and makes meshes of them. What it has read so far carries
 * over from one frame to the next: colour, layer, position, open objects.
 */
export class DrawingReader {
  readonly drawing: Q2D
  /**
   * Place 0 of viewports and clips is taken from the start, so those of the file begin at 1. The
   * two string lists run in step.
   */
  readonly props: Q2DCumulativeProps = {
    maxObjectNumber: 0,
    viewports: [0],
    clips: [0],
    strings: [],
    stringDbIds: [],
  }
  readonly counts: DrawingCounts = {
    numPolylines: 0,
    numLineSegs: 0,
    numCircles: 0,
    numEllipses: 0,
    numPolytriangles: 0,
    numTriangles: 0,
    opCount: 0,
  }
  /** Nothing is read any more behind an op that makes no sense. */
  private isBroken = false
  private readonly ops: OpReader
  private readonly scale: PageScale
  private readonly writer: MeshWriter
  private readonly images: ReadonlyMap<string, string> | undefined
  private readonly hasOwnBackground: boolean
  /**
   * Changed in place by attribute ops and valid until the next change. Shapes that need other
   * values get a copy.
   */
  private readonly brush: Brush = { color: 0xff000000, lineWeight: 0, dbId: NO_OBJECT, layer: 0, vpId: 0 }
  /**
   * Matters to full circles and dots only.
   */
  private isFilled = false
  private nextMadeUpId = FIRST_MADE_UP_ID
  /**
   * A stack, the innermost object last.
   */
  private readonly open: OpenObject[] = []
  /** Whether the innermost object still takes members: closing any object ends that for all. */
  private takesMembers = false

  constructor(
    metadata: DrawingMetadata | undefined,
    manifest: DrawingManifest | undefined,
    basePath: string,
    options: Q2DLoadOptions = {},
  ) {
    this.drawing = describeDrawing(metadata, manifest, options)
    this.scale = pageScaleOf(metadata)
    const { bbox, hidePaper } = this.drawing
    // Has to exist before the writer, which needs its origin.
    this.ops = new OpReader(this.scale, hidePaper)
    this.writer = new MeshWriter(bbox, this.ops.origin, hidePaper)
    this.images = manifest && listImages(manifest, basePath)
    this.hasOwnBackground = options.bgColor !== undefined
  }

  /** Reads whole ops. */
  read(bytes: Uint8Array): void {
    // Bytes left over from an earlier call aren't kept, so an op must not be split between two
    // calls.
    const stream = new InputStream(bytes)
    try {
      while (!this.isBroken && stream.offset < stream.byteLength) {
        this.isBroken = !this.ops.read(stream) || !this.act()
        if (!this.isBroken) this.counts.opCount++
      }
    } catch (thrown) {
      // A read past the end throws this: the bytes stopped within an op. Other errors are passed
      // on.
      if (!(thrown instanceof RangeError)) throw thrown
      this.isBroken = true
    }
  }

  /** The meshes that are ready, once. */
  takeMeshes(): DrawingMesh[] {
    return this.writer.takeMeshes()
  }

  /** Closes the last mesh. Answers whether the drawing was whole. */
  finish(): boolean {
    this.writer.flush()
    // An object that was never closed also means that something is missing.
    return !this.isBroken && this.open.length === 0
  }

  /** Answers false for an op that makes no sense. */
  private act(): boolean {
    const { dataType, semanticType } = this.ops
    switch (dataType) {
      case Q2dDataType.dt_object:
        return semanticType === Q2dSemanticType.st_end_object ? this.closeObject() : this.openObject()
      case Q2dDataType.dt_circle:
      case Q2dDataType.dt_circular_arc:
      case Q2dDataType.dt_arc:
        if (semanticType !== Q2dSemanticType.st_arc) return false
        this.drawCurve()
        return true
      case Q2dDataType.dt_void:
        if (semanticType === Q2dSemanticType.st_fill_off) this.isFilled = false
        return true
    }
    // An empty list draws nothing, and takes no place among the members of an open object either.
    if (dataType === Q2dDataType.dt_point_varint_array && this.ops.count === 0) return true
    // Comes first because members arrive in the same data types as attributes and points, and
    // would otherwise be lost there.
    if (semanticType === Q2dSemanticType.st_object_member) this.takeMember()
    else if (dataType === Q2dDataType.dt_int) this.setColor()
    else if (dataType === Q2dDataType.dt_varint) this.setAttribute()
    else if (dataType === Q2dDataType.dt_point_varint_array) this.drawPoints()
    return true
  }

  // --- Attributes -------------------------------------------------------------------------------------------

  private setColor(): void {
    const { semanticType, values } = this.ops
    // Only the presence of this op counts; its value isn't used.
    if (semanticType === Q2dSemanticType.st_color) this.brush.color = values[0]
    else if (semanticType === Q2dSemanticType.st_fill) this.isFilled = true
  }

  private setAttribute(): void {
    const { brush, props } = this
    const value = this.ops.values[0]
    switch (this.ops.semanticType) {
      case Q2dSemanticType.st_line_weight:
        brush.lineWeight = value * this.scale.x
        break
      case Q2dSemanticType.st_object_id:
      case Q2dSemanticType.st_markup_id:
        // Makes a signed 32-bit number of it: 4294967295 becomes -1.
        brush.dbId = value | 0
        props.maxObjectNumber = Math.max(props.maxObjectNumber, brush.dbId)
        break
      case Q2dSemanticType.st_layer:
        // A layer that the drawing doesn't list falls to 0.
        brush.layer = this.drawing.layersMap.get(value) ?? 0
    }
  }

  // --- Lines and curves -------------------------------------------------------------------------------------

  private drawPoints(): void {
    const { semanticType, values, count } = this.ops
    if (semanticType === Q2dSemanticType.st_dot) this.drawCircle(values[0], values[1], this.scale.x)
    if (semanticType !== Q2dSemanticType.st_polyline) return
    this.counts.numPolylines++
    // The count is of coordinates: 8 numbers are 4 points and 3 segments.
    this.counts.numLineSegs += count / 2 - 1
    let distance = 0
    for (let i = 2; i < count; i += 2) {
      const dx = values[i] - values[i - 2]
      const dy = values[i + 1] - values[i - 1]
      // Each segment is told how much of the line lies before it: for (0,0), (3,4), (3,10) that is
      // 0, then 5.
      this.writer.addSegment(values[i - 2], values[i - 1], values[i], values[i + 1], this.brush, distance)
      distance += Math.sqrt(dx * dx + dy * dy)
    }
  }

  private drawCurve(): void {
    const { scale, brush, writer, counts } = this
    // What follows the centre depends on the type. A circular arc has its radius, then its two
    // ends; the last type has two radii, one more number, then the ends.
    const [x, y, first, second, third, fourth, fifth] = this.ops.values
    if (this.ops.dataType === Q2dDataType.dt_circle) {
      this.drawCircle(x, y, first * scale.x)
    } else if (this.ops.dataType === Q2dDataType.dt_circular_arc) {
      counts.numCircles++
      // Both radii take the scale of x, which keeps the arc round where the scales differ.
      writer.addArc(x, y, second, third, first * scale.x, first * scale.x, 0, brush)
    } else {
      counts.numEllipses++
      writer.addArc(x, y, fourth, fifth, first * scale.x, second * scale.y, third, brush)
    }
  }

  /**
   * The radius must already be scaled to the page.
   */
  private drawCircle(x: number, y: number, radius: number): void {
    this.counts.numCircles++
    if (this.isFilled) this.writer.addDisc(x, y, radius, this.brush)
    else this.writer.addArc(x, y, 0, 2 * Math.PI, radius, radius, 0, this.brush)
  }

  // --- Objects ----------------------------------------------------------------------------------------------

  private openObject(): boolean {
    const { brush, props } = this
    const kind = this.ops.semanticType
    // Without a list of members the object can't be understood, so reading ends here.
    if (!MEMBERS.has(kind)) return false
    // Taken before the push below, so it is the index of the string that a text is about to add.
    this.open.push({ kind, members: [], textPlace: props.strings.length })
    this.takesMembers = true
    if (kind !== st_text) return true
    // The place is reserved now and filled when the text closes, so strings keep the order in
    // which their texts open.
    props.strings.push('')
    props.stringDbIds.push(NO_OBJECT)
    // What is drawn within the text then shares one id. `endText` takes it away again.
    if (brush.dbId === NO_OBJECT) brush.dbId = this.nextMadeUpId--
    return true
  }

  private takeMember(): void {
    const object = this.open.at(-1)
    if (!object || !this.takesMembers) return
    // Members beyond the known ones are dropped.
    if (object.members.length === MEMBERS.get(object.kind)?.length) return
    const value = this.ops.dataType === Q2dDataType.dt_string ? this.ops.text : this.ops.takeValues()
    object.members.push(value)
    // Not left until the sheet closes: the paper has to reach the writer before the shapes that
    // follow.
    if (object.kind === st_sheet) this.drawPaper(numberOf(value))
  }

  private closeObject(): boolean {
    // Off the stack before it is drawn, so that `drawPolytriangle` finds the enclosing object on
    // top.
    const object = this.open.pop()
    this.takesMembers = false
    if (!object) return false
    const { members } = object
    switch (object.kind) {
      case st_polytriangle:
        this.drawPolytriangle(members)
        break
      case st_raster:
        this.drawImage(members)
        break
      case st_text:
        this.endText(object)
        break
      case st_viewport:
        // push answers the new length, so the first viewport of the file gets 1. It holds for all
        // that is drawn until the next one closes.
        this.brush.vpId = this.props.viewports.push(viewportOf(members)) - 1
        break
      case st_clip:
        this.props.clips.push(clipOf(members, this.ops.origin))
    }
    return true
  }

  private drawPaper(color: number): void {
    const { drawing, brush, writer } = this
    // Set even if the paper is hidden, unless the options brought a colour.
    if (!this.hasOwnBackground) drawing.bgColor = toRgb(color)
    if (drawing.hidePaper) return
    const { paperWidth, paperHeight } = drawing
    const paper: Brush = { color, lineWeight: 0, dbId: -1, layer: 0, vpId: brush.vpId }
    writer.addPolytriangle(paperShapes(paperWidth, paperHeight, color), paper)
    for (const [x1, y1, x2, y2] of paperOutline(paperWidth, paperHeight)) {
      writer.addSegment(x1, y1, x2, y2, { ...paper, color: 0xff000000, lineWeight: 1e-6 })
    }
  }

  private drawPolytriangle([points, indices, colors]: Member[]): void {
    if (!(points instanceof Float64Array) || !(indices instanceof Float64Array)) return
    this.counts.numPolytriangles++
    this.counts.numTriangles += indices.length / 3
    // Here the line weight carries the kind of border: shapes directly within a text are letters.
    const lineWeight = this.open.at(-1)?.kind === st_text ? LETTER_BORDER : AREA_BORDER
    this.writer.addPolytriangle(
      { points, indices, colors: colors instanceof Float64Array ? colors : undefined },
      { ...this.brush, lineWeight },
    )
  }

  private drawImage([position, width, height, imageId]: Member[]): void {
    if (!(position instanceof Float64Array)) return
    const [x, y] = position
    // Pictures are looked up by text, so the number 7 becomes '7'.
    const id = typeof imageId === 'string' ? imageId : String(numberOf(imageId))
    const dataURI = this.images?.get(id)
    if (!dataURI) console.warn(`The drawing's picture ${id} is missing: its files hold none of that name`)
    // No manifest, no pictures at all. With one, a picture that isn't found still goes to the
    // writer, without data.
    if (!this.images) return
    const { scale, brush, writer } = this
    writer.addImage(x, y, numberOf(width) * scale.x, numberOf(height) * scale.y, dataURI, brush)
  }

  private endText({ members: [text], textPlace }: OpenObject): void {
    const { brush, props } = this
    props.strings[textPlace] = typeof text === 'string' ? text : ''
    props.stringDbIds[textPlace] = brush.dbId
    // An id that the file gave stays on the brush for what follows; only a made-up one ends with
    // its text.
    if (brush.dbId <= FIRST_MADE_UP_ID) brush.dbId = NO_OBJECT
  }
}

function viewportOf([units, transform]: Member[]): Viewport2D {
  return { units: typeof units === 'string' ? units : '', transform: listOf(transform) }
}

function clipOf([contourCounts, points]: Member[], origin: Vector2Record): Clip2D {
  // x and y alternate: with the origin (10, 20), the numbers 1, 2, 3, 4 become 11, 22, 13, 24.
  const onPage = listOf(points).map((place, i) => place + (i % 2 ? origin.y : origin.x))
  return { contourCounts: listOf(contourCounts), points: onPage }
}

function listOf(member: Member | undefined): number[] {
  return member instanceof Float64Array ? Array.from(member) : []
}

function numberOf(member: Member | undefined): number {
  // A missing member, a text or an empty row gives NaN, which callers pass on unchecked.
  return member instanceof Float64Array && member.length > 0 ? member[0] : Number.NaN
}

/** From 0xAABBGGRR to 0xRRGGBB. */
function toRgb(color: number): number {
  // 0xFF336699 becomes 0x996633: red and blue change places and alpha is dropped.
  return ((color & 0xff) << 16) | (color & 0xff00) | ((color >>> 16) & 0xff)
}
