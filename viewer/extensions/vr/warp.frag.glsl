uniform sampler2D tDiffuse;
uniform vec2 scale;
uniform vec2 scaleIn;
uniform vec2 lensCenter;
uniform vec4 hmdWarpParam;
uniform vec4 chromAbParam;
varying vec2 vUv;

vec2 textureAt(vec2 fromLens) {
  return (lensCenter + scale * fromLens + 1.0) / 2.0;
}

void main() {
  vec2 theta = (2.0 * vUv - 1.0 - lensCenter) * scaleIn;
  float rSq = dot(theta, theta);
  vec4 k = hmdWarpParam;
  vec2 green = theta * (k.x + rSq * (k.y + rSq * (k.z + rSq * k.w)));
  vec2 blueAt = textureAt(green * (chromAbParam.z + chromAbParam.w * rSq));
  // Blue lies farthest out.
  if (blueAt != clamp(blueAt, 0.0, 1.0)) {
    OUT_COLOR = vec4(0.0, 0.0, 0.0, 1.0);
    return;
  }
  vec2 redAt = textureAt(green * (chromAbParam.x + chromAbParam.y * rSq));
  OUT_COLOR = vec4(
    texture2D(tDiffuse, redAt).r,
    texture2D(tDiffuse, textureAt(green)).g,
    texture2D(tDiffuse, blueAt).b,
    1.0
  );
}
