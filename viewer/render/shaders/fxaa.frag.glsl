// FXAA 3.11 in its console form: four corners decide whether there is an edge, and two pairs of samples along the
// edge smooth it.
uniform sampler2D tDiffuse;
uniform vec2 uResolution;
varying vec2 vUv;
varying vec4 vCorners;

float lumaOf(const in vec3 rgb) {
  return dot(rgb, vec3(0.299, 0.587, 0.114));
}

void main() {
  float lowerLeft = lumaOf(texture2D(tDiffuse, vCorners.xy).rgb);
  float upperLeft = lumaOf(texture2D(tDiffuse, vCorners.xw).rgb);
  float lowerRight = lumaOf(texture2D(tDiffuse, vCorners.zy).rgb) + 1.0 / 384.0;
  float upperRight = lumaOf(texture2D(tDiffuse, vCorners.zw).rgb);
  vec3 center = texture2D(tDiffuse, vUv).rgb;
  float centerLuma = lumaOf(center);

  float brightest = max(max(lowerLeft, upperLeft), max(lowerRight, upperRight));
  float darkest = min(min(lowerLeft, upperLeft), min(lowerRight, upperRight));
  if (max(brightest, centerLuma) - min(darkest, centerLuma) < max(0.05, brightest * 0.125)) {
    OUT_COLOR = vec4(center, 1.0);
    return;
  }

  float falling = upperLeft - lowerRight;
  float rising = upperRight - lowerLeft;
  vec2 along = vec2(falling + rising, falling - rising);
  along /= max(length(along), 1e-5);
  vec2 further = clamp(along / max(min(abs(along.x), abs(along.y)) * 8.0, 1e-5), -2.0, 2.0);

  vec3 inner = texture2D(tDiffuse, vUv - along * 0.5 * uResolution).rgb
    + texture2D(tDiffuse, vUv + along * 0.5 * uResolution).rgb;
  vec3 outer = texture2D(tDiffuse, vUv - further * 2.0 * uResolution).rgb
    + texture2D(tDiffuse, vUv + further * 2.0 * uResolution).rgb;
  vec3 blurred = (inner + outer) * 0.25;
  float luma = lumaOf(blurred);
  OUT_COLOR = vec4(luma < darkest || luma > brightest ? inner * 0.5 : blurred, 1.0);
}
