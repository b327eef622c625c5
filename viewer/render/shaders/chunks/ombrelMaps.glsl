// What the functions that read a material's textures have in common.
#ifdef HAS_MAPS
varying vec2 vUv;

#include <textureFrame>

float averageOfFloat3(const in vec3 value) {
  return dot(value, vec3(1.0 / 3.0));
}

vec3 fromNormal(const in vec3 texel, const in vec2 scale) {
  vec3 normal = 2.0 * texel - 1.0;
  return vec3(scale.x * normal.xy, normal.z);
}

// Of a place and of those beside it, which are `size` away.
vec3 fromHeights(
  const in vec3 texel, const in vec3 besideX, const in vec3 besideY, const in vec2 size, const in vec2 scale
) {
  vec2 rise = vec2(averageOfFloat3(texel - besideX), averageOfFloat3(texel - besideY));
  return vec3(scale * rise / size, 1.0);
}
#endif

vec3 SRGBToLinear(const in vec3 color) {
  vec3 curved = pow((max(color, 0.0) + 0.055) * 0.947867298, vec3(2.4));
  return mix(curved, color * 0.07739938, vec3(lessThanEqual(color, vec3(0.04045))));
}
