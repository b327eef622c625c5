uniform sampler2D tDepth;
varying vec2 vUv;

#include <packDepth>
#include <gaussian>

void main() {
#ifdef HORIZONTAL
  const vec2 tapStep = vec2(KERNEL_SCALE, 0.0);
#else
  const vec2 tapStep = vec2(0.0, KERNEL_SCALE);
#endif
  float sum = 0.0;
  float total = 0.0;
  for (float tap = -KERNEL_RADIUS; tap <= KERNEL_RADIUS; tap += 1.0) {
    float weight = gaussian(tap, KERNEL_RADIUS);
    sum += weight * unpackDepth(texture2D(tDepth, vUv + tap * tapStep));
    total += weight;
  }
  OUT_COLOR = packDepth(min(sum / total, 0.999999));
}
