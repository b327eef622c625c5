uniform sampler2D tDiffuse;
uniform vec4 uColor;
varying vec2 vUv;

#include <gaussian>

void main() {
#ifdef HORIZONTAL
  const vec2 tapStep = vec2(KERNEL_SCALE_H, 0.0);
#else
  const vec2 tapStep = vec2(0.0, KERNEL_SCALE_V);
#endif
  vec4 sum = vec4(0.0);
  float total = 0.0;
  for (float tap = -KERNEL_RADIUS; tap <= KERNEL_RADIUS; tap += 1.0) {
    vec4 texel = texture2D(tDiffuse, vUv + tap * tapStep);
#ifdef HAS_ALPHA
    texel.rgb *= texel.a;
#endif
    float weight = gaussian(tap, KERNEL_RADIUS);
    sum += weight * texel;
    total += weight;
  }
#ifdef HAS_ALPHA
  sum.rgb /= max(sum.a, 1e-6);
#endif
  sum /= total;
#ifndef HORIZONTAL
  sum *= uColor;
#endif
  OUT_COLOR = sum;
}
