// From the depths of the scene to the first level of half their size, packed in bytes.
uniform sampler2D tDiffuse;
uniform float cameraNear;
uniform float cameraInvNearFar;
uniform vec2 resolution;

#include <packDepth>

void main() {
  vec2 pixel = floor(gl_FragCoord.xy);
  // Odd and even pixels take different corners of their four, which keeps both near and far depths in the levels.
  vec2 from = (2.0 * pixel + 2.0 + mod(pixel, 2.0)) * resolution * 0.5;
  float z = texture2D(tDiffuse, from).z;
  OUT_COLOR = packDepth(z == 0.0 ? 0.0 : (z + cameraNear) * cameraInvNearFar);
}
