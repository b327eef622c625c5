// Scalable ambient obscurance: 17 taps on a spiral around each pixel, the far ones in smaller levels of the depths.
#define NUM_SAMPLES 17.0
// From tap to tap by 7/17 of a circle: the spiral has seven turns.
#define TURN mat2(-0.8502171, 0.5264322, -0.5264322, -0.8502171)
// Taps nearer than 2^(this + 1) pixels read the full size.
#define LOG_MAX_OFFSET 3.0
#define MAX_MIP_LEVEL 5.0

uniform sampler2D tDepth;
uniform sampler2D tDepth_mip1;
uniform sampler2D tDepth_mip2;
uniform sampler2D tDepth_mip3;
uniform sampler2D tDepth_mip4;
uniform sampler2D tDepth_mip5;
uniform vec2 size;
uniform float cameraNear;
uniform float cameraFar;
uniform float radius;
uniform float bias;
uniform float projScale;
uniform float intensity;
varying vec2 vUv;

#include <packDepth>
#include <viewPosition>

// In a loop no texel may need its neighbours to find its level.
#if __VERSION__ == 300
#define TEXEL(map) textureLod(map, at, 0.0)
#else
#define TEXEL(map) texture2D(map, at)
#endif

float depthAt(const in vec2 at, const in float level) {
  float z;
  if (level < 0.5) {
    z = TEXEL(tDepth).z;
  } else {
    vec4 texel = level < 1.5 ? TEXEL(tDepth_mip1)
      : level < 2.5 ? TEXEL(tDepth_mip2)
      : level < 3.5 ? TEXEL(tDepth_mip3)
      : level < 4.5 ? TEXEL(tDepth_mip4)
      : TEXEL(tDepth_mip5);
    float depth = unpackDepth(texel);
    z = depth == 0.0 ? 0.0 : depth * (cameraNear - cameraFar) - cameraNear;
  }
  return z == 0.0 ? -cameraFar * 1e10 : z;
}

// How much one tap hides of the surface at `center`, relative to the sixth power of the radius.
float sampleAO(
  const in vec2 pixel, const in vec3 center, const in vec3 normal,
  const in float distance, const in vec2 direction
) {
  vec2 offset = distance * direction;
  vec2 at = pixel + sign(offset) * floor(abs(offset));
  float level = clamp(floor(log2(max(distance, 1e-3))) - LOG_MAX_OFFSET, 0.0, MAX_MIP_LEVEL);

  // A texel of a level is one pixel of the full size. The tap moves there: elsewhere, its depth would lie off a slanted
  // surface, which would then hide itself.
  float step = exp2(level);
  float scale = 1.0 / step;
  vec2 texels = floor((size + 0.5) * scale);
  vec2 texel = floor(at * scale + 0.5);
  // Beyond the edge of the picture nothing is known. With the last texel in its place, most taps beside a close corner
  // of a room would find the same near spot, and make it black.
  if (texel != clamp(texel, vec2(0.0), texels - 1.0)) return 0.0;
  float z = depthAt((texel + 0.5) / texels, level);
  vec3 toTap = reconstructCSPosition(texel * step + 0.5, z) - center;
  float squared = dot(toTap, toTap);
  // Depths in half floats have steps, which must not hide each other.
  float height = dot(toTap, normal) - bias + center.z * DEPTH_ERROR;
  float falloff = max(1.0 - squared / (radius * radius), 0.0);
  return falloff * falloff * falloff * max(height / (0.01 + squared), 0.0);
}

// A crack thinner than a pixel would leave specks. Where the pixels on both sides lie in one plane, the one between them
// counts as a part of it, unless it stands out. The edge of a crack may seem to, by the error of depths.
vec3 closeCrack(const in vec3 surface, const in vec2 window, const in vec2 aside) {
  vec3 before = texture2D(tDepth, (window - aside) / size).xyz;
  vec3 after = texture2D(tDepth, (window + aside) / size).xyz;
  vec3 middle = (before + after) * 0.5;
  vec3 across = reconstructCSPosition(window + aside, after.z) - reconstructCSPosition(window - aside, before.z);
  bool isPlane = distance(before.xy, after.xy) < 0.1
    && abs(dot(across, recoverNormal(middle.xy))) < -0.001 * middle.z;
  float slack = 0.001 * distance(surface.xy, middle.xy);
  return isPlane && middle.z > surface.z * (1.0 + slack) ? middle : surface;
}

void main() {
  vec2 pixel = floor(gl_FragCoord.xy);
  vec3 surface = texture2D(tDepth, vUv).xyz;
  bool isDrawn = surface.z != 0.0;
  surface = closeCrack(surface, pixel + 0.5, vec2(1.0, 0.0));
  surface = closeCrack(surface, pixel + 0.5, vec2(0.0, 1.0));
  vec3 center = reconstructCSPosition(pixel + 0.5, surface.z);
  float factor = 1.0;

  if (isDrawn && radius > 0.0) {
    // Each block of 4 x 4 pixels has sixteen different spirals, turned and shifted, and the blur takes exactly their
    // mean. Each row and column of four alone is nearly even too, for narrow surfaces.
    float order = fract(dot(pixel, vec2(0.25, 0.3125)));
    float start = fract(order * 5.0) + 0.03125;
    float angle = order * 6.2831853 + start * 2.5871939;
    vec2 direction = vec2(cos(angle), sin(angle));
    vec3 normal = recoverNormal(surface.xy);
    float diskRadius = projScale * radius / mix(max(-center.z, 1e-6), 1.0, isOrtho);

    float sum = 0.0;
#define TAP(tap) \
    sum += sampleAO(pixel, center, normal, (tap + start) / NUM_SAMPLES * diskRadius, direction); \
    direction = TURN * direction;
#if __VERSION__ == 300
    for (float tap = 0.0; tap < NUM_SAMPLES; tap++) { TAP(tap) }
#else
    // Written out: not every browser that has only WebGL 1 links it as a loop.
    TAP(0.0) TAP(1.0) TAP(2.0) TAP(3.0) TAP(4.0) TAP(5.0) TAP(6.0) TAP(7.0) TAP(8.0)
    TAP(9.0) TAP(10.0) TAP(11.0) TAP(12.0) TAP(13.0) TAP(14.0) TAP(15.0) TAP(16.0)
#endif
    factor = max(0.0, 1.0 - sum * intensity * 5.0 / NUM_SAMPLES);
  }

  if (isDrawn) {
    // Depth for the blur, which must not mix surfaces.
    float key = clamp(-center.z / cameraFar, 0.0, 1.0) * 255.0;
    OUT_COLOR = vec4(factor, floor(key) / 255.0, fract(key), 1.0);
  } else {
    OUT_COLOR = vec4(1.0, 1.0, 0.0, 0.0);
  }
}
