// From the depths of the scene to the first level of half their size, packed in bytes.
uniform sampler2D tDiffuse;
uniform float cameraNear;
uniform float cameraInvNearFar;
uniform vec2 sourceSize;

#include <packDepth>

void main() {
  // One of four, not their mean: occlusion must know to which pixel a depth belongs.
  float z = texture2D(tDiffuse, (2.0 * floor(gl_FragCoord.xy) + 0.5) / sourceSize).z;
  OUT_COLOR = packDepth(z == 0.0 ? 0.0 : (z + cameraNear) * cameraInvNearFar);
}
