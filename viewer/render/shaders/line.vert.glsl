// Lines, arcs, pictures and triangles of drawings, as `vertexLayout2D.ts` tells. The four vertices of a shape are equal:
// each moves to a corner of its own, around a stroke and the half pixel that it may reach into.
#define AREA 0.0
#define LINE_SEGMENT 1.0
#define ARC_CIRCULAR 2.0
#define ARC_ELLIPTICAL 3.0
#define TEX_QUAD 4.0
#define ONE_TRIANGLE 5.0
#define AREA_BORDER 6.0
#define HALF_PI 1.5707963
#define PI 3.1415927

attribute vec3 fields1;
attribute vec3 fields2;
attribute vec4 color4b;
attribute vec4 dbId4b;
attribute vec4 flags4b;
attribute vec4 layerVp4b;
attribute vec2 extraParams;

uniform float pixelsPerUnit;
uniform float aaRange;
uniform float deviceWidth;
uniform float deviceHeight;
uniform float opacity;
uniform float viewportId;
#ifdef HAS_LAYERS
uniform sampler2D tLayerMask;
uniform float idShift;
#endif
#ifdef SELECTION_RENDERER
uniform sampler2D tSelectionTexture;
uniform vec2 vSelTexSize;
uniform vec4 selectionColor;
#endif

#include <lineVaryings>

float numberOf(const in vec2 bytes) {
  return bytes.x + 256.0 * bytes.y;
}

bool isHidden() {
#ifdef HAS_LAYERS
  if (texture2D(tLayerMask, (layerVp4b.xy + 0.5) / 256.0).r == 0.0) return true;
#endif
#ifdef SELECTION_RENDERER
  float id = numberOf(dbId4b.xy) + 65536.0 * dbId4b.z;
  float row = floor(id / vSelTexSize.x);
  // The highest byte tells negative ids.
  if (dbId4b.w > 0.0 || row >= vSelTexSize.y) return true;
  return texture2D(tSelectionTexture, (vec2(id - row * vSelTexSize.x, row) + 0.5) / vSelTexSize).r == 0.0;
#else
  return color4b.a == 0.0;
#endif
}

// As `PictureIds` numbers the objects of all models. Lines that belong to no drawing bring such a number with them.
vec4 idInPicture() {
#ifdef HAS_LAYERS
  // The highest byte tells negative ids: the paper and texts are no objects.
  if (dbId4b.w > 127.0) return vec4(1.0);
  float own = numberOf(dbId4b.xy) + 65536.0 * numberOf(dbId4b.zw);
  float id = own + idShift;
  if (own == 0.0 || abs(id) > 8388607.0) return vec4(0.0);
  if (id < 0.0) id += 16777216.0;
  return vec4(mod(id, 256.0), mod(floor(id / 256.0), 256.0), floor(id / 65536.0), 0.0) / 255.0;
#else
  return dbId4b / 255.0;
#endif
}

float halfWidthOf(const in float stored) {
  return stored < 0.0 ? -stored / pixelsPerUnit : stored;
}

// The pixels whose middle lies in an area get what it covers of them on the average, and its border adds those beside
// them. So small letters are as dark as they should be, but for a little more that makes them clearer.
float strengthOfArea(const in float width) {
  if (width == 0.0) return 1.0;
  return min(1.25 * (width < 0.5 ? width : 1.0 - 0.25 / width), 1.0);
}

vec2 turn(const in vec2 at, const in float angle) {
  float c = cos(angle);
  float s = sin(angle);
  return vec2(at.x * c - at.y * s, at.x * s + at.y * c);
}

#ifndef IN_SPACE
vec2 placeSegment(const in vec2 along, const in vec2 side, const in float halfWidth) {
  float reach = halfWidth + aaRange;
  vec2 at = vec2(side.x < 0.0 ? -reach : fields2.x + reach, side.y * reach);
  // A border has nothing to do inside of its area.
  if (side.y * extraParams.x > 0.0) at.y *= 0.02;
  fsOffset = vec2(0.0, at.y) * pixelsPerUnit;
  fsShape = vec4(at.x, fields2.x, 0.0, 0.0) * pixelsPerUnit;
  return fields1.xy + at.x * along + at.y * vec2(-along.y, along.x);
}

vec2 onScreen(const in vec2 way) {
  vec2 seen = way.x * modelViewMatrix[0].xy + way.y * modelViewMatrix[1].xy;
  return seen * vec2(projectionMatrix[0][0], projectionMatrix[1][1]);
}

// One line would lie on a row of pixels, and the next one between two rows, half as dark. So those that are level or
// upright on the sheet and on the screen move onto whole pixels. Answers by how much, from -1 to 1 across the view.
vec2 wayOntoPixels(const in vec2 place, const in vec2 along, const in float halfWidth) {
  float width = 2.0 * halfWidth * pixelsPerUnit;
  bool isSlanted = min(abs(along.x), abs(along.y)) > 1e-4;
  if (isSlanted || width > 4.0 || deviceWidth == 0.0) return vec2(0.0);
  vec2 seen = abs(onScreen(along));
  vec2 halfSize = 0.5 * vec2(deviceWidth, deviceHeight);
  vec2 scale = vec2(projectionMatrix[0][0], projectionMatrix[1][1]);
  vec2 at = halfSize * (onScreen(place) + scale * modelViewMatrix[3].xy + projectionMatrix[3].xy + 1.0);
  // What lies between two pixels, as all in the middle of the view may, must not be torn by rounding.
  vec2 beside = at + 0.02;
  bool isOdd = width < 1.5 || width >= 2.5 && width < 3.5;
  vec2 way = (isOdd ? floor(beside) + 0.5 : floor(beside + 0.5)) - at;
  return way / halfSize * vec2(lessThan(seen, 1e-3 * seen.yx));
}

// The ends of an arc go with the lines that they meet there, and what lies between them follows. All places count from its
// centre.
vec2 wayOfArc(const in vec2 at, const in vec2 radii, const in float tilt, const in float halfWidth) {
  vec2 angles = vec2(fields1.z, fields2.x);
  float span = angles.y - angles.x;
  // Where the ends are near each other, all else would follow too far.
  if (span < 0.0 ? span > -1.5 : span > 4.8) return vec2(0.0);
  vec2 c = cos(angles);
  vec2 s = sin(angles);
  vec2 first = turn(radii * vec2(c.x, s.x), tilt);
  vec2 last = turn(radii * vec2(c.y, s.y), tilt);
  vec2 chord = last - first;
  float share = dot(at - first, chord) / max(dot(chord, chord), 1e-12);
  return mix(
    wayOntoPixels(fields1.xy + first, normalize(turn(radii * vec2(-s.x, c.x), tilt)), halfWidth),
    wayOntoPixels(fields1.xy + last, normalize(turn(radii * vec2(-s.y, c.y), tilt)), halfWidth),
    share
  );
}
#endif

#ifdef IN_SPACE
// On the screen in device pixels, times the depth, which comes last.
vec3 projected(const in vec4 at) {
  vec4 place = projectionMatrix * modelViewMatrix * at;
  float aspect = projectionMatrix[1][1] / projectionMatrix[0][0];
  return vec3(0.5 * deviceHeight * vec2(aspect, 1.0) * place.xy, place.w);
}

// Lines on a plane in the world are seen aslant, and get narrower with the distance. So that none breaks up into dots,
// each end is measured where it is. All widths are pixels times depth: these change evenly along a line, also to an end
// behind the eye.
vec2 placeInSpace(const in vec2 side) {
  vec2 along = turn(vec2(1.0, 0.0), fields1.z);
  vec2 across = vec2(-along.y, along.x);
  vec2 end = fields1.xy + max(side.x, 0.0) * fields2.x * along;
  vec3 place = projected(vec4(end, 0.0, 1.0));
  vec3 way = projected(vec4(along, 0.0, 0.0));
  vec3 aside = projected(vec4(across, 0.0, 0.0));
  vec3 line = cross(place, way);
  // Of a unit beside the line.
  float scale = max(abs(dot(line, aside)) / max(length(line.xy), 1e-6), 1e-6);
  // The half width is a part that is the same at any depth, and one that grows with it.
  vec2 halfWidth = fields2.y < 0.0 ? vec2(0.0, -fields2.y) : vec2(fields2.y * scale, 0.0);

  float depth = place.z;
  float most = scale;
  float shift = 0.0;
  if (depth > 0.0) {
    vec2 seenWay = way.xy - place.xy / depth * way.z;
    vec2 seenAside = aside.xy - place.xy / depth * aside.z;
    float wayLength = max(length(seenWay), 1e-6);
    // Nearly from the edge, it would have to reach too far.
    most = max(scale, 0.05 * length(seenAside));
    // Ends are square on the screen, where a right angle of the plane is seen aslant too.
    float own = halfWidth.x + halfWidth.y * depth;
    float skew = side.y * (own + depth) * dot(seenAside, seenWay) / (wayLength * most);
    shift = (side.x * max(own, 0.5 * depth) - skew) / wayLength;
    // Far away, half a pixel is a long way.
    float farthest = 0.9 * depth / max(abs(way.z), 1e-6);
    shift = clamp(shift, -farthest, farthest);
  }
  // A pixel more than the stroke is wide, for its edge and for the thinnest.
  float beside = side.y * (halfWidth.x + (halfWidth.y + 1.0) * max(depth, 0.0)) / most;
  fsKind.y = halfWidth.x + halfWidth.y * (depth + shift * way.z + beside * aside.z);
  fsOffset.y = beside * scale;
  return end + shift * along + beside * across;
}

// Moves a corner of the box about an arc out, until both edges that meet there lie so many pixels farther on the screen.
// All places count from the centre of the arc, along its axes.
vec2 growInSpace(const in vec2 corner, const in vec2 side, const in float tilt, const in float pixels) {
  vec3 centre = projected(vec4(fields1.xy, 0.0, 1.0));
  vec3 alongX = projected(vec4(turn(vec2(1.0, 0.0), tilt), 0.0, 0.0));
  vec3 alongY = projected(vec4(turn(vec2(0.0, 1.0), tilt), 0.0, 0.0));
  vec3 place = centre + corner.x * alongX + corner.y * alongY;
  vec3 edgeY = cross(place, alongY);
  vec3 edgeX = cross(place, alongX);
  vec2 reach = pixels * vec2(length(edgeY.xy), length(edgeX.xy)) / max(abs(dot(edgeY, alongX)), 1e-6);
  // Farther away, a pixel is a longer way; beyond the horizon there is nothing.
  float nearing = max(1.0 - dot(reach, side * vec2(alongX.z, alongY.z)), 0.1);
  vec2 at = corner + side * reach * max(place.z, 0.0) / nearing;

  place = centre + at.x * alongX + at.y * alongY;
  fsSeen = vec4(alongX.xy * place.z - place.xy * alongX.z, alongY.xy * place.z - place.xy * alongY.z);
  return at;
}
#endif

// Whether an arc passes an angle of its own. Through angle 0 its start is greater than its end.
bool passes(const in float start, const in float end, const in float angle) {
  return start < end ? start < angle && angle < end : start < angle || angle < end;
}

// A box about the arc alone: short arcs of large circles would shade much that is empty.
vec2 placeArc(const in vec2 side, const in float halfWidth, const in vec2 storedRadii, const in float tilt) {
  float start = fields1.z;
  float end = fields2.x;
  // A speck stays a speck, and an ellipse that is seen from its edge a line.
  vec2 radii = max(storedRadii, 0.25 * aaRange);
  vec2 first = radii * vec2(cos(start), sin(start));
  vec2 last = radii * vec2(cos(end), sin(end));
  vec2 low = min(first, last);
  vec2 high = max(first, last);
  if (start >= end) high.x = radii.x;
  if (passes(start, end, HALF_PI)) high.y = radii.y;
  if (passes(start, end, PI)) low.x = -radii.x;
  if (passes(start, end, PI + HALF_PI)) low.y = -radii.y;
#ifdef IN_SPACE
  float reach = max(fields2.y, 0.0);
  vec2 at = growInSpace(mix(low - reach, high + reach, 0.5 + 0.5 * side), side, tilt, 1.0 + max(-fields2.y, 0.0));
  fsKind.y = fields2.y;
  fsOffset = at;
  fsShape = vec4(start, end, radii);
#else
  float reach = halfWidth + aaRange;
  vec2 at = mix(low - reach, high + reach, 0.5 + 0.5 * side);
  fsOffset = at * pixelsPerUnit;
  fsShape = vec4(start, end, radii * pixelsPerUnit);
#endif
  return fields1.xy + turn(at, tilt);
}

void main() {
  // While something is measured in one viewport, the others step back. Number 0 is the sheet.
  float viewport = numberOf(layerVp4b.zw);
  bool isAside = viewportId != 0.0 && viewport != 0.0 && viewport != viewportId;
  float strength = isAside ? 0.1 * opacity : opacity;
#ifdef SELECTION_RENDERER
  fsColor = selectionColor;
#else
  fsColor = color4b;
#endif
  fsColor.a *= strength;
  dbId = idInPicture();
  fsOffset = vec2(0.0);
  fsShape = vec4(0.0);
#ifdef IN_SPACE
  fsSeen = vec4(0.0);
#endif

  float kind = flags4b.y;
  float corner = flags4b.x;
  // From the start to the end of a shape, and from its right to its left.
  vec2 side = vec2(corner > 1.5 ? 1.0 : -1.0, mod(corner, 2.0) > 0.5 ? 1.0 : -1.0);
  float halfWidth = halfWidthOf(fields2.y);
  fsKind = vec3(kind, seenHalfWidth(halfWidth * pixelsPerUnit), strength);
  bool isBorder = kind == LINE_SEGMENT && extraParams.x != 0.0;
  // Room for the thinnest, which are drawn wider than they are.
  halfWidth = isBorder ? 0.0 : max(halfWidth, aaRange);

  vec2 place = fields1.xy;
#ifdef IN_SPACE
  if (kind == LINE_SEGMENT) place = placeInSpace(side);
#else
  vec2 along = vec2(0.0);
  if (kind == LINE_SEGMENT) {
    along = turn(vec2(1.0, 0.0), fields1.z);
    place = placeSegment(along, side, halfWidth);
  }
#endif
  float areaWidth = abs(extraParams.x) * pixelsPerUnit;
  if (kind == AREA) fsColor.a *= strengthOfArea(areaWidth);
  if (isBorder) {
    fsKind.xy = vec2(AREA_BORDER, areaWidth);
    fsOffset.y *= sign(extraParams.x);
  }
#ifdef HAS_CIRCLES
  if (kind == ARC_CIRCULAR) place = placeArc(side, halfWidth, fields2.zz, 0.0);
#endif
#ifdef HAS_ELLIPTICALS
  if (kind == ARC_ELLIPTICAL) place = placeArc(side, halfWidth, vec2(fields2.z, extraParams.x), extraParams.y);
#endif
#ifdef HAS_RASTER_QUADS
  if (kind == TEX_QUAD) {
    vec2 at = vec2(-side.y, side.x);
    fsOffset = 0.5 + 0.5 * at;
    place += turn(0.5 * at * fields2.xy, fields1.z);
  }
#endif
#ifdef HAS_TRIANGLE_GEOMS
  if (kind == ONE_TRIANGLE && corner > 1.5) place = corner > 2.5 ? fields2.yz : vec2(fields1.z, fields2.x);
#endif

  // All vertices of a hidden shape come together in a point out of view, and cost no pixel.
  gl_Position = isHidden()
    ? vec4(2.0, 2.0, 2.0, 1.0)
    : projectionMatrix * modelViewMatrix * vec4(place, 0.0, 1.0);
#ifndef IN_SPACE
  // Dots have neither length nor direction.
  if (fsKind.x == LINE_SEGMENT && (fields2.x != 0.0 || fields1.z != 0.0)) {
    gl_Position.xy += wayOntoPixels(fields1.xy, along, halfWidth);
  }
  vec2 fromCentre = place - fields1.xy;
  if (kind == ARC_CIRCULAR) gl_Position.xy += wayOfArc(fromCentre, fields2.zz, 0.0, halfWidth);
  if (kind == ARC_ELLIPTICAL) {
    gl_Position.xy += wayOfArc(fromCentre, vec2(fields2.z, extraParams.x), extraParams.y, halfWidth);
  }
#endif
}
