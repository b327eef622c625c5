// Tells for each pixel how far it lies from the middle of its stroke, and so how much of it that covers. All lengths are
// device pixels.
#ifdef HAS_RASTER_QUADS
uniform sampler2D tRaster;
#endif

#include <lineVaryings>

#define TAU 6.2831853
#define FAR 1e6

// How much of a pixel lies between two places, counted from its middle.
float overlap(const in float from, const in float to) {
  return clamp(min(to, 0.5) - max(from, -0.5), 0.0, 1.0);
}

// What a stroke covers of a pixel.
float coverage(const in float distanceToMiddle, const in float halfWidth) {
  return overlap(-distanceToMiddle - halfWidth, halfWidth - distanceToMiddle);
}

// Also of the border of an area: what that covers of the pixels whose middle lies outside. The others are its own.
float coverageOfSegment() {
  bool isBorder = fsKind.x > 5.5;
#ifdef IN_SPACE
  // They come multiplied by the depth.
  float beside = fsOffset.y * gl_FragCoord.w;
  if (isBorder) return beside > 0.01 ? 0.0 : overlap(-beside, fsKind.y - beside);
  return coverage(abs(beside), seenHalfWidth(fsKind.y * gl_FragCoord.w));
#else
  // Pieces of a line share the pixels where they meet: together they are as dark there as each is elsewhere. Only the
  // ends of wide lines are seen to be round, and discs, which have no length.
  bool isShared = isBorder || fsShape.y > 0.0 && fsKind.y < 1.0;
  float beyond = isShared ? 0.0 : fsShape.x - clamp(fsShape.x, 0.0, fsShape.y);
  float away = length(vec2(fsOffset.y, beyond));
  float covered = isBorder ? overlap(away, away + fsKind.y) : coverage(away, fsKind.y);
  float along = overlap(-fsShape.x, fsShape.y - fsShape.x);
  return isShared ? 1.0 - pow(max(1.0 - covered, 1e-6), along) : covered;
#endif
}

#if defined(HAS_CIRCLES) || defined(HAS_ELLIPTICALS)
// Whether a direction lies between the ends of the arc. Through angle 0 its start is greater than its end.
bool isOnArc(const in vec2 direction) {
  float start = fsShape.x;
  float end = fsShape.y;
  // A whole turn has no ends.
  if (end - start > TAU - 0.0001) return true;
  float angle = atan(direction.y, direction.x);
  if (angle < 0.0) angle += TAU;
  return start <= end ? angle > start && angle < end : angle > start || angle < end;
}
#endif

#if defined(HAS_ELLIPTICALS) || defined(HAS_CIRCLES) && defined(IN_SPACE)
// Halves the range in which the nearest point of an ellipse is sought. Its first radius is the larger one.
void approach(const in vec2 radii, const in vec2 at, const in int steps, inout vec2 range, out vec2 nearest) {
  vec2 scaled = radii * at;
  vec2 spread = vec2(radii.x * radii.x - radii.y * radii.y, 0.0);
  vec2 ratio = vec2(0.0);
  for (int i = 0; i < 10; i++) {
    if (i == steps) break;
    float middle = 0.5 * (range.x + range.y);
    ratio = scaled / (middle + spread);
    if (dot(ratio, ratio) > 1.0) range.x = middle;
    else range.y = middle;
  }
  nearest = radii * ratio;
}

// Most pixels are far from the stroke, or well inside of it: a few steps tell that.
float distanceToEllipse(const in vec2 axes, const in vec2 offset, const in float halfWidth, out vec2 nearest) {
  bool isUpright = axes.x < axes.y;
  vec2 radii = isUpright ? axes.yx : axes;
  // Never quite on an axis, where the search finds no side.
  vec2 at = max(abs(isUpright ? offset.yx : offset), radii * 1e-5);
  vec2 range = vec2(radii.y * at.y, length(radii * at));
  float reach = halfWidth + 0.5;
  float flatness = 1.0 + 0.1 * radii.x / radii.y;

  approach(radii, at, 6, range, nearest);
  float found = distance(nearest, at);
  if (found <= max(2.0 * reach, 0.05 * radii.x)) {
    approach(radii, at, 6, range, nearest);
    found = distance(nearest, at);
    bool isFar = found > max(flatness * reach, 0.001 * radii.x);
    if (!isFar && found >= (halfWidth - 0.5) / flatness) {
      approach(radii, at, 10, range, nearest);
      found = distance(nearest, at);
    }
  }
  if (isUpright) nearest = nearest.yx;
  nearest *= 2.0 * step(0.0, offset) - 1.0;
  return found;
}

#ifdef IN_SPACE
// On the screen, from the middle line of an arc that is seen aslant. That is a part of an ellipse there.
float distanceToSeenArc(const in vec2 seenX, const in vec2 seenY, const in float halfWidth) {
  vec2 radii = fsShape.zw;
  vec2 first = radii.x * seenX;
  vec2 second = radii.y * seenY;
  // The longer axis of the ellipse comes from this direction of the arc, the shorter one from that beside it.
  vec2 stretch = vec2(dot(first, first) - dot(second, second), 2.0 * dot(first, second));
  float angle = dot(stretch, stretch) > 0.0 ? 0.5 * atan(stretch.y, stretch.x) : 0.0;
  mat2 turned = mat2(cos(angle), sin(angle), -sin(angle), cos(angle));
  vec2 axes = vec2(length(mat2(first, second) * turned[0]), length(mat2(first, second) * turned[1]));
  vec2 at = axes * (fsOffset / radii * turned);
  // Seen from its edge, it is a line.
  axes = max(axes, 0.125);

  vec2 nearest;
  float found = distanceToEllipse(axes, at, halfWidth, nearest);
  if (isOnArc(turned * (nearest / axes))) return found;
  // Of a flat ellipse, the side that is there may be as near as the one that is not.
  nearest.y = -nearest.y;
  return isOnArc(turned * (nearest / axes)) ? distance(nearest, at) : FAR;
}

// From the edge of a stroke whose width lies on the plane, in pixels.
float distanceToWideArc(const in vec2 seenX, const in vec2 seenY, const in float halfWidth) {
  vec2 radii = fsShape.zw;
  vec2 nearest = fsOffset;
  float found = abs(length(fsOffset) - radii.x);
#ifdef HAS_ELLIPTICALS
  if (fsKind.x > 2.5) {
    float scale = length(seenX) + length(seenY);
    found = distanceToEllipse(scale * radii, scale * fsOffset, scale * halfWidth, nearest) / scale;
    nearest /= scale;
  }
#endif
  if (!isOnArc(nearest / radii)) return FAR;
  vec2 outwards = normalize(nearest / (radii * radii));
  float area = abs(seenX.x * seenY.y - seenX.y * seenY.x);
  return (found - halfWidth) * area / length(seenY * outwards.x - seenX * outwards.y);
}

float coverageOfArcInSpace() {
  vec4 seen = fsSeen * gl_FragCoord.w * gl_FragCoord.w;
  float halfWidth = max(-fsKind.y, 0.0);
  float thin = coverage(distanceToSeenArc(seen.xy, seen.zw, halfWidth), seenHalfWidth(halfWidth));
  if (fsKind.y <= 0.0) return thin;
  return max(thin, overlap(distanceToWideArc(seen.xy, seen.zw, fsKind.y), 1.0));
}
#endif
#endif

void main() {
  vec4 color = fsColor;
  float kind = fsKind.x;
  if (kind > 0.5 && kind < 1.5 || kind > 5.5) color.a *= coverageOfSegment();
#ifdef IN_SPACE
#if defined(HAS_CIRCLES) || defined(HAS_ELLIPTICALS)
  if (kind > 1.5 && kind < 3.5) color.a *= coverageOfArcInSpace();
#endif
#else
#ifdef HAS_CIRCLES
  if (kind > 1.5 && kind < 2.5) {
    color.a *= coverage(abs(length(fsOffset) - fsShape.z), fsKind.y);
    if (!isOnArc(fsOffset)) discard;
  }
#endif
#ifdef HAS_ELLIPTICALS
  if (kind > 2.5 && kind < 3.5) {
    vec2 nearest;
    color.a *= coverage(distanceToEllipse(fsShape.zw, fsOffset, fsKind.y, nearest), fsKind.y);
    if (!isOnArc(nearest / fsShape.zw)) discard;
  }
#endif
#endif
#ifdef HAS_RASTER_QUADS
  if (kind > 3.5 && kind < 4.5) color = texture2D(tRaster, fsOffset) * vec4(1.0, 1.0, 1.0, fsKind.z);
#endif

  // Also no id lies beside a stroke.
  if (color.a <= 0.0) discard;
  OUT_COLOR = color;
#include <idOutput>
}
