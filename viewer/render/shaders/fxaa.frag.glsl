// FXAA 3.11 in its console form: four corners decide whether there is an edge, and two pairs of samples along the
// edge smooth it. Where the alpha is 0 all around, everything stays as it is.
uniform sampler2D tDiffuse;
uniform vec2 uResolution;
varying vec2 vUv;
varying vec4 vCorners;

float lumaOf(const in vec4 texel) {
  return dot(texel.rgb, vec3(0.299, 0.587, 0.114));
}

void main() {
  vec4 corners[4];
  corners[0] = texture2D(tDiffuse, vCorners.xy);
  corners[1] = texture2D(tDiffuse, vCorners.xw);
  corners[2] = texture2D(tDiffuse, vCorners.zy);
  corners[3] = texture2D(tDiffuse, vCorners.zw);
  vec4 center = texture2D(tDiffuse, vUv);
  float lowerLeft = lumaOf(corners[0]);
  float upperLeft = lumaOf(corners[1]);
  float lowerRight = lumaOf(corners[2]) + 1.0 / 384.0;
  float upperRight = lumaOf(corners[3]);
  float centerLuma = lumaOf(center);

  float brightest = max(max(lowerLeft, upperLeft), max(lowerRight, upperRight));
  float darkest = min(min(lowerLeft, upperLeft), min(lowerRight, upperRight));
  bool isEven = max(brightest, centerLuma) - min(darkest, centerLuma) < max(0.05, brightest * 0.125);
  if (isEven || center.a + corners[0].a + corners[1].a + corners[2].a + corners[3].a == 0.0) {
    OUT_COLOR = vec4(center.rgb, 1.0);
    return;
  }

  float falling = upperLeft - lowerRight;
  float rising = upperRight - lowerLeft;
  vec2 along = vec2(falling + rising, falling - rising);
  along /= max(length(along), 1e-5);
  vec2 further = clamp(along / max(min(abs(along.x), abs(along.y)) * 8.0, 1e-5), -2.0, 2.0);

  vec4 inner = texture2D(tDiffuse, vUv - along * 0.5 * uResolution)
    + texture2D(tDiffuse, vUv + along * 0.5 * uResolution);
  vec4 outer = texture2D(tDiffuse, vUv - further * 2.0 * uResolution)
    + texture2D(tDiffuse, vUv + further * 2.0 * uResolution);
  vec4 blurred = (inner + outer) * 0.25;
  float luma = lumaOf(blurred);
  OUT_COLOR = vec4(luma < darkest || luma > brightest ? inner.rgb * 0.5 : blurred.rgb, 1.0);
}
