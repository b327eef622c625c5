// One direction of a blur that stays on the plane of each pixel's surface. Taps lie on the corners of four texels: five
// of them cover ten pixels, and each of the sixteen spirals of the occlusion has the same share in the sum.
uniform sampler2D tDiffuse;
uniform sampler2D tDepth;
uniform vec2 resolution;
uniform vec2 axis;
uniform float cameraFar;
varying vec2 vUv;

#include <viewPosition>

vec3 placeOf(const in vec4 texel, const in vec2 window) {
  return reconstructCSPosition(window, -(texel.g + texel.b / 255.0) * cameraFar);
}

void main() {
  vec4 center = texture2D(tDiffuse, vUv);
  OUT_COLOR = center;
  if (center.a == 0.0) return;

  vec2 pixel = floor(gl_FragCoord.xy);
  vec3 normal = recoverNormal(texture2D(tDepth, vUv).xy);
  vec3 place = placeOf(center, pixel + 0.5);
  // A tap that is farther from the plane does not count. More than the steps of the stored depths.
  float reach = clamp(-place.z / 300.0, cameraFar / 16384.0, cameraFar / 2000.0);
  float sum = 0.0;
  float total = 0.0;
  vec4 texel;
  vec2 window;
  float weight;
  // The corner is the lower left one in one direction and the upper right one in the other: nothing shifts.
#define TAP(offset, share) \
  window = pixel + axis.y + axis * offset; \
  texel = texture2D(tDiffuse, window * resolution); \
  weight = share * max(0.0, 1.0 - abs(dot(placeOf(texel, window) - place, normal)) / reach); \
  sum += texel.r * weight; \
  total += weight;
  TAP(0.0, 4.0)
  // Beside an edge the pixel itself stands in for that corner, or the darkest line would be lost.
  sum += center.r * (4.0 - weight);
  total += 4.0 - weight;
  TAP(-4.0, 1.0)
  TAP(-2.0, 3.0)
  TAP(2.0, 3.0)
  TAP(4.0, 1.0)
  OUT_COLOR = vec4(sum / total, center.gba);
}
