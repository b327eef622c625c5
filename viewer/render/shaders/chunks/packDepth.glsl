// A value from 0 up to, but not including, 1 in the four bytes of a texel. The fourth factor is no power of 255:
// both directions use the same one.
vec4 packDepth(const in float depth) {
  vec4 digits = fract(depth * vec4(1.0, 255.0, 65025.0, 160581375.0));
  return digits - vec4(digits.yzw / 255.0, 0.0);
}

float unpackDepth(const in vec4 texel) {
  return dot(texel, vec4(1.0, 1.0 / 255.0, 1.0 / 65025.0, 1.0 / 160581375.0));
}
