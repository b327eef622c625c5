// Wood, cut out of a trunk whose axis is z. Rings, pores and rays fade to their mean before they get finer than a pixel.
varying vec3 vUvw;

const float PI2 = 6.28318530718;

vec3 darken(const in vec3 color, const in float power) {
  return pow(max(abs(color), 1e-6), vec3(power));
}

// Strongest in the middle of a pore or a ray. `square` is that of the distance, 1 at the edge.
float spot(const in float square) {
  float left = max(1.0 - square, 0.0);
  return left * left * left;
}

float poresAt(const in vec2 at, const in float earlyShare, const in float moved) {
  float share = wood_pore_type == 0.0 ? 1.0 : wood_pore_type == 1.0 ? earlyShare : 1.0 - earlyShare;
  if (wood_pore_type > 2.0) return 0.0;
  float size = wood_pore_cell_dim;
  float radius = wood_pore_radius * share;
  float square = max(radius * radius, 1e-10);
  float mean = 0.125 * PI2 * square / (size * size);
  float kept = keptAt(moved / size);
  if (kept == 0.0) return mean;

  vec2 first = floor((at - radius) / size);
  vec2 last = floor((at + radius) / size);
  float sum = 0.0;
  for (int x = 0; x < 5; x++) {
    if (first.x + float(x) > last.x) break;
    for (int y = 0; y < 5; y++) {
      if (first.y + float(y) > last.y) break;
      vec2 cell = first + vec2(float(x), float(y));
      float hash = hashOf(cell);
      vec2 away = at - (cell + vec2(mod(hash, 16.0), floor(hash / 16.0)) / 15.0) * size;
      sum += spot(dot(away, away) / square);
    }
  }
  return mix(mean, sum, kept);
}

// Rays run from the axis outwards, one in each slice and segment of the trunk.
float raysAt(const in vec3 at, const in float moved) {
  float slices = wood_ray_num_slices;
  float segment = wood_ray_seg_length_z;
  float width = max(wood_ray_ellipse_radius_x, 1e-5);
  float radius = length(at.xy);
  // Close to what many places give on average: near the axis a slice is narrower than its ray.
  float mean = min(0.2 * radius, 1.0) * 0.785 * wood_ray_ellipse_z2x * width * width
    / (segment * (PI2 * radius / slices + 0.86 * width));
  float kept = keptAt(0.5 * moved / width);
  if (kept == 0.0) return mean;

  float angle = radius > 0.0 ? atan(at.y, at.x) : 0.0;
  float slice = min(floor((angle / PI2 + 0.5) * slices), slices - 1.0);
  float place = at.z / segment;
  float nearest = floor(place);
  float sum = 0.0;
  for (int i = 0; i < 2; i++) {
    float cell = i == 0 ? nearest : place - nearest > 0.5 ? nearest + 1.0 : nearest - 1.0;
    float hash = hashOf(vec2(slice, cell));
    float start = mod(hash, 16.0) / 15.0;
    if (radius < 5.0 * start) continue;
    float turn = (slice + start) / slices * PI2 - 0.5 * PI2;
    float across = at.x * sin(turn) - at.y * cos(turn);
    float along = (at.z - (cell + hash / 240.0) * segment) / wood_ray_ellipse_z2x;
    sum += spot((across * across + along * along) / (width * width));
  }
  return mix(mean, sum, kept);
}

// The colour. Sets the roughness.
vec3 NoiseWood(out float roughness) {
  vec3 at = vUvw;
  float moved = max(length(dFdx(vUvw.xy)), length(dFdy(vUvw.xy)));
  roughness = wood_use_groove_roughness ? wood_groove_roughness : surface_roughness;
  // The mesh doesn't say where in the trunk it lies.
  if (vUvw == vec3(0.0)) return wood_early_color;

  Profile fibers = get_wood_fiber_cosine();
  float radius = length(at.xy);
  if (radius >= 1e-5) {
    float shift = 0.0;
    for (int i = 0; i < 4; i++) {
      if (i >= fibers.bands) break;
      shift += fibers.weights[i] * cos(at.z / PI2 * fibers.frequencies[i]) * keptAt(moved * fibers.frequencies[i]);
    }
    float part = clamp(radius / 1.5, 0.0, 1.0);
    at.xy += at.xy / radius * shift * (part < 0.5 ? part : part * part * (3.0 - 2.0 * part));
  }
  at.xy += sum3(get_wood_fiber_perlin(), vec3(at.xy, at.z * wood_fiber_perlin_scale_z), moved);

  radius = length(at.xy);
  radius = max(0.0, radius + sum1(get_wood_growth_perlin(), radius, moved));
  float thickness = wood_ring_thickness;
  vec2 sharpness = vec2(wood_earlywood_sharpness, wood_latewood_sharpness);
  float early = mix(
    meanEarlyWood(wood_latewood_ratio, sharpness),
    earlyWood(fract(radius / thickness), wood_latewood_ratio, sharpness),
    keptAt(moved / thickness));

  vec3 earlyColor = darken(wood_early_color, 1.0 + sum1(get_wood_earlycolor_perlin(), radius, moved));
  vec3 lateColor = wood_use_manual_late_color
    ? wood_manual_late_color
    : darken(earlyColor, wood_late_color_power);
  lateColor = darken(lateColor, 1.0 + sum1(get_wood_latecolor_perlin(), radius, moved));
  vec3 color = mix(lateColor, earlyColor, early);

  // All powers that follow apply to the whole colour.
  float power = 1.0 + sum3(get_wood_diffuse_perlin(), vec3(at.xy, at.z * wood_diffuse_perlin_scale_z), moved);
  if (wood_use_pores) power *= 1.0 + (wood_pore_color_power - 1.0) * poresAt(at.xy, early, moved);
  if (wood_use_rays) power *= 1.0 + (wood_ray_color_power - 1.0) * raysAt(at, moved);
  if (wood_use_groove_roughness) roughness = mix(surface_roughness, wood_groove_roughness, early);
  return darken(color, power);
}
