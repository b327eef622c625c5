// For colours that are encoded for display.
float luminance_post(const in vec3 rgb) {
  return dot(rgb, vec3(0.299, 0.587, 0.114));
}

// For linear colours.
float luminance_pre(const in vec3 rgb) {
  return dot(rgb, vec3(0.212671, 0.715160, 0.072169));
}

vec3 xyz2rgb(const in vec3 xyz) {
  return vec3(
    dot(xyz, vec3(3.240479, -1.537150, -0.498535)),
    dot(xyz, vec3(-0.969256, 1.875992, 0.041556)),
    dot(xyz, vec3(0.055648, -0.204043, 1.057311)));
}

vec3 rgb2xyz(const in vec3 rgb) {
  return vec3(
    dot(rgb, vec3(0.412453, 0.35758, 0.180423)),
    dot(rgb, vec3(0.212671, 0.71516, 0.0721688)),
    dot(rgb, vec3(0.0193338, 0.119194, 0.950227)));
}

vec3 xyz2xyY(const in vec3 xyz) {
  float sum = max(xyz.x + xyz.y + xyz.z, 1e-9);
  return vec3(xyz.xy / sum, xyz.y);
}

vec3 xyY2xyz(const in vec3 xyY) {
  float scale = xyY.z / max(xyY.y, 1e-9);
  return vec3(xyY.x * scale, xyY.z, (1.0 - xyY.x - xyY.y) * scale);
}

// Fitted to the measured curve of a camera, without its gamma.
float toneMapCanon_T(const in float x) {
  float power = pow(x, 1.60525727);
  return clamp(1.05542877 * 4.68037409 * power / (4.68037409 * power + 1.0), 0.0, 1.0);
}

// Exposure for which the two filmic curves were fitted.
const float Shift = 1.0 / 0.18;

float toneMapCanonFilmic_NoGamma(const in float x) {
  const float A = 0.2;
  const float B = 0.34;
  const float C = 0.002;
  const float D = 1.68;
  const float E = 0.0005;
  const float F = 0.252;
  float y = x * Shift;
  return ((y * (A * y + C * B) + D * E) / (y * (A * y + B) + D * F) - E / F) / 0.833837;
}

// Each channel for itself, so hues shift. Bright colours pass 1.
vec3 toneMapCanonFilmic_WithGamma(const in vec3 rgb) {
  const float A = 0.27;
  const float B = 0.29;
  const float C = 0.052;
  const float D = 0.2;
  const float F = 0.18;
  vec3 y = rgb * Shift;
  return y * (A * y + C * B) / (y * (A * y + B) + D * F) / 0.897105;
}

// One factor for all channels keeps the hue.
vec3 toneMapCanonPLV_WithGamma_WithColorPerserving(const in vec3 rgb) {
  vec3 color = min(rgb, 3.0);
  float luminance = luminance_pre(color);
  if (luminance > 0.0) color = clamp(color * (toneMapCanon_T(luminance) / luminance), 0.0, 1.0);
  return pow(max(color, 0.0), vec3(1.0 / 2.2));
}
