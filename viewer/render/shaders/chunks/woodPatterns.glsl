// Patterns of wood. Gradient noise comes out of small tables of bytes; a band of it that gets finer than a pixel fades to
// its mean, 0.
uniform sampler2D permutationMap;
uniform sampler2D gradientMap;
uniform sampler2D perm2DMap;
uniform sampler2D permGradMap;

struct Profile {
  int bands;
  vec4 weights;
  vec4 frequencies;
};

// At whole numbers, which repeat after 256.
vec4 bytesAt(const in sampler2D table, const in vec2 index) {
  vec2 at = (mod(index, 256.0) + 0.5) / 256.0;
#ifdef HAVE_TEXTURE_LOD
  return floor(255.0 * texture2DLodEXT(table, at, 0.0) + 0.5);
#else
  return floor(255.0 * texture2D(table, at) + 0.5);
#endif
}

float permutation(const in float index) {
  return bytesAt(permutationMap, vec2(index, 0.0)).r;
}

// From 0 to 255 for each cell of a plane.
float hashOf(const in vec2 cell) {
  return permutation(permutation(cell.x) + cell.y);
}

// How much stays of a pattern when a pixel covers so many of its periods.
float keptAt(const in float periods) {
  return 1.0 - smoothstep(0.3, 0.9, periods);
}

float gradient(const in float index) {
  return 2.0 / 255.0 * bytesAt(gradientMap, vec2(permutation(index), 0.0)).r - 1.0;
}

float noise1(const in float at) {
  float cell = floor(at);
  float x = at - cell;
  float fade = x * x * x * (x * (6.0 * x - 15.0) + 10.0);
  return mix(gradient(cell) * x, gradient(cell + 1.0) * (x - 1.0), fade);
}

float alongGradient(const in float index, const in vec3 offset) {
  return dot((bytesAt(permGradMap, vec2(index, 0.0)).rgb - 128.0) / 127.0, offset);
}

float noise3(const in vec3 at) {
  vec3 cell = floor(at);
  vec3 x = at - cell;
  vec3 fade = x * x * x * (x * (6.0 * x - 15.0) + 10.0);
  // Of the corners (0, 0), (0, 1), (1, 0) and (1, 1).
  vec4 corners = bytesAt(perm2DMap, cell.xy) + mod(cell.z, 256.0);
  vec4 low = vec4(
    alongGradient(corners.x, x),
    alongGradient(corners.y, x - vec3(0.0, 1.0, 0.0)),
    alongGradient(corners.z, x - vec3(1.0, 0.0, 0.0)),
    alongGradient(corners.w, x - vec3(1.0, 1.0, 0.0)));
  vec4 high = vec4(
    alongGradient(corners.x + 1.0, x - vec3(0.0, 0.0, 1.0)),
    alongGradient(corners.y + 1.0, x - vec3(0.0, 1.0, 1.0)),
    alongGradient(corners.z + 1.0, x - vec3(1.0, 0.0, 1.0)),
    alongGradient(corners.w + 1.0, x - vec3(1.0, 1.0, 1.0)));
  vec4 between = mix(low, high, fade.z);
  vec2 alongY = mix(between.xz, between.yw, fade.y);
  return mix(alongY.x, alongY.y, fade.x);
}

// The bands of a profile. `moved` is how far `at` moves from pixel to pixel.
float sum1(const in Profile profile, const in float at, const in float moved) {
  float sum = 0.0;
  for (int i = 0; i < 4; i++) {
    if (i >= profile.bands) break;
    float frequency = profile.frequencies[i];
    float kept = keptAt(moved * frequency);
    if (kept > 0.0) sum += kept * profile.weights[i] * noise1(at * frequency);
  }
  return sum;
}

float sum3(const in Profile profile, const in vec3 at, const in float moved) {
  float sum = 0.0;
  for (int i = 0; i < 4; i++) {
    if (i >= profile.bands) break;
    float frequency = profile.frequencies[i];
    float kept = keptAt(moved * frequency);
    if (kept > 0.0) sum += kept * profile.weights[i] * noise3(at * frequency);
  }
  return sum;
}

// The share of early wood at a place from 0 to 1 within a ring.
float earlyWood(const in float place, const in float lateRatio, const in vec2 sharpness) {
  float early = 1.0 - lateRatio;
  float pureEarly = sharpness.x * early;
  float pureLate = sharpness.y * lateRatio;
  if (place <= pureEarly) return 1.0;
  if (place <= early) return 1.0 - (place - pureEarly) / (early - pureEarly);
  if (place <= early + pureLate) return 0.0;
  return (place - early - pureLate) / (lateRatio - pureLate);
}

float meanEarlyWood(const in float lateRatio, const in vec2 sharpness) {
  return 0.5 * ((1.0 + sharpness.x) * (1.0 - lateRatio) + (1.0 - sharpness.y) * lateRatio);
}
