uniform samplerCube envMap;
uniform float exposure;
uniform vec3 uCamDir;
uniform vec3 uCamUp;
uniform vec2 uResolution;
uniform float uHalfFovTan;
uniform int envMapBackground;
varying vec2 vUv;
varying vec3 vColor;

#include <envSampling>
#include <orderedDithering>

vec3 environmentAt(const in vec2 at) {
  // Twice the camera's field of view: as a backdrop the surroundings look better from further away.
  vec3 up = normalize(uCamUp) * 2.0 * uHalfFovTan;
  vec3 right = normalize(cross(uCamDir, uCamUp)) * 2.0 * uHalfFovTan * (uResolution.x / uResolution.y);
  vec3 ray = normalize(uCamDir) + (2.0 * at.x - 1.0) * right + (2.0 * at.y - 1.0) * up;
  vec4 texel = textureCube(envMap, adjustLookupVector(normalize(ray)));
#ifdef ENV_RGBM
  vec3 root = texel.rgb * texel.a * 16.0;
  return root * root * exposure;
#else
  return texel.rgb;
#endif
}

void main() {
  OUT_COLOR = vec4(envMapBackground != 0 ? environmentAt(vUv) : orderedDithering(vColor), 0.0);
}
