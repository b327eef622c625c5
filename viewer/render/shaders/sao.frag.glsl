// Scalable ambient obscurance: 17 taps on a spiral around each pixel, the far ones in smaller levels of the depths.
#define NUM_SAMPLES 17.0
#define NUM_SPIRAL_TURNS 7.0
// Taps nearer than 2^(this + 1) pixels read the full size.
#define LOG_MAX_OFFSET 3.0
#define MAX_MIP_LEVEL 5.0

uniform sampler2D tDepth;
uniform sampler2D tDepth_mip1;
uniform sampler2D tDepth_mip2;
uniform sampler2D tDepth_mip3;
uniform sampler2D tDepth_mip4;
uniform sampler2D tDepth_mip5;
uniform vec2 resolution;
uniform float cameraNear;
uniform float cameraFar;
uniform float radius;
uniform float bias;
uniform float projScale;
uniform float intensity;
varying vec2 vUv;

#include <packDepth>
#include <viewPosition>

float depthAt(const in vec2 at, const in float level) {
  float z;
  if (level < 0.5) {
    z = texture2D(tDepth, at).z;
  } else {
    vec4 texel = level < 1.5 ? texture2D(tDepth_mip1, at)
      : level < 2.5 ? texture2D(tDepth_mip2, at)
      : level < 3.5 ? texture2D(tDepth_mip3, at)
      : level < 4.5 ? texture2D(tDepth_mip4, at)
      : texture2D(tDepth_mip5, at);
    float depth = unpackDepth(texel);
    z = depth == 0.0 ? 0.0 : depth * (cameraNear - cameraFar) - cameraNear;
  }
  return z == 0.0 ? -cameraFar * 1e10 : z;
}

// How much one tap hides of the surface at `center`, relative to the sixth power of the radius.
float sampleAO(
  const in float tap, const in vec2 pixel, const in vec3 center, const in vec3 normal,
  const in float diskRadius, const in float spin
) {
  float alpha = (tap + 0.5) / NUM_SAMPLES;
  float angle = alpha * NUM_SPIRAL_TURNS * 6.28 + spin;
  float distance = alpha * diskRadius;
  vec2 offset = distance * vec2(cos(angle), sin(angle));
  vec2 at = pixel + sign(offset) * floor(abs(offset)) + 0.5;
  float level = clamp(floor(log2(max(distance, 1e-3))) - LOG_MAX_OFFSET, 0.0, MAX_MIP_LEVEL);

  vec3 toTap = reconstructCSPosition(at, depthAt(at * resolution, level)) - center;
  float squared = dot(toTap, toTap);
  // Depths in half floats have steps, which must not hide each other.
  float height = dot(toTap, normal) - bias + center.z * DEPTH_ERROR;
  float falloff = max(1.0 - squared / (radius * radius), 0.0);
  return falloff * falloff * falloff * max(height / (0.01 + squared), 0.0);
}

void main() {
  vec4 surface = texture2D(tDepth, vUv);
  bool isDrawn = surface.z != 0.0;
  vec2 pixel = floor(gl_FragCoord.xy);
  vec3 center = reconstructCSPosition(pixel + 0.5, surface.z);
  float factor = 1.0;

  if (isDrawn && radius > 0.0) {
    float noise = dot(vUv, vec2(12.9898, 78.233));
    vec2 random = fract(43758.5453 * vec2(sin(noise), sin(noise * 2.0))) * 2.0 - 1.0;
    float spin = atan(random.y, random.x);
    vec3 normal = recoverNormal(surface.xy);
    float diskRadius = projScale * radius / mix(max(-center.z, 1e-6), 1.0, isOrtho);

    float sum = 0.0;
    // Written out: not every browser links it as a loop.
#define TAP(tap) sum += sampleAO(tap, pixel, center, normal, diskRadius, spin);
    TAP(0.0) TAP(1.0) TAP(2.0) TAP(3.0) TAP(4.0) TAP(5.0) TAP(6.0) TAP(7.0) TAP(8.0)
    TAP(9.0) TAP(10.0) TAP(11.0) TAP(12.0) TAP(13.0) TAP(14.0) TAP(15.0) TAP(16.0)
    factor = max(0.0, 1.0 - sum * intensity * 5.0 / NUM_SAMPLES);
  }

  // Evens out the noise of each block of 2 x 2 pixels that lie on one surface. No derivative may stand behind a
  // branch, so pixels without a surface take part.
  vec2 side = mod(pixel, 2.0) - 0.5;
  vec2 slope = abs(vec2(dFdx(center.z), dFdy(center.z)));
  float across = dFdx(factor);
  if (slope.x < 0.02) factor -= across * side.x;
  float up = dFdy(factor);
  if (slope.y < 0.02) factor -= up * side.y;

  if (isDrawn) {
    // Depth for the blur, which must not mix surfaces.
    float key = clamp(-center.z / cameraFar, 0.0, 1.0) * 256.0;
    OUT_COLOR = vec4(factor, floor(key) / 256.0, fract(key), 1.0);
  } else {
    OUT_COLOR = vec4(1.0, 1.0, 0.0, 0.0);
  }
}
