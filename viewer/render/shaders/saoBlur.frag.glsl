// One direction of a blur that stops at steps of depth. Taps lie on the corners of four texels and two pixels apart,
// because the occlusion is already even within blocks of 2 x 2.
#define EDGE_SHARPNESS 1.0
#define SCALE 2.0

uniform sampler2D tDiffuse;
uniform vec2 resolution;
uniform vec2 axis;
varying vec2 vUv;

float keyOf(const in vec4 texel) {
  return texel.g * (256.0 / 257.0) + texel.b * (1.0 / 257.0);
}

void main() {
  vec4 center = texture2D(tDiffuse, vUv);
  OUT_COLOR = center;
  if (center.a == 0.0) return;

  vec2 pixel = floor(gl_FragCoord.xy);
  float key = keyOf(center);
  float sum = center.r * 0.153170;
  float total = 0.153170;
  vec4 texel;
  float weight;
#define TAP(tap, gauss) \
  texel = texture2D(tDiffuse, (pixel + axis * (tap * SCALE)) * resolution); \
  weight = (0.3 + gauss) * max(0.0, 1.0 - 2000.0 * EDGE_SHARPNESS * abs(keyOf(texel) - key)); \
  sum += texel.r * weight; \
  total += weight;
  TAP(-4.0, 0.062970)
  TAP(-3.0, 0.092902)
  TAP(-2.0, 0.122649)
  TAP(-1.0, 0.144893)
  TAP(1.0, 0.144893)
  TAP(2.0, 0.122649)
  TAP(3.0, 0.092902)
  TAP(4.0, 0.062970)
  OUT_COLOR = vec4(sum / (total + 0.0001), center.gba);
}
