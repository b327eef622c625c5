uniform sampler2D tDepth;
uniform vec4 uShadowColor;
varying vec2 vUv;
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

#include <cutPlanes>
#include <packDepth>

void main() {
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif
  // The blur reaches the border of the picture. Without an end of its own the shadow would show it as a line.
  vec2 border = smoothstep(0.0, 0.1, min(vUv, 1.0 - vUv));
  float shadow = unpackDepth(texture2D(tDepth, vUv)) * border.x * border.y;
  OUT_COLOR = vec4(uShadowColor.rgb, uShadowColor.a * shadow);
}
