#ifdef HATCH_PATTERN
uniform vec2 hatchParams;
uniform vec2 hatchShift;
uniform vec3 hatchTintColor;
uniform float hatchTintIntensity;

// Black lines, one pixel thick, over a tinted colour. `params` is their slope and their distance in pixels, which
// is measured along the axis that they are steeper to.
vec4 calculateHatchPattern(
  const in vec2 params, const in vec2 coord, const in vec4 color, const in vec3 tint, const in float intensity
) {
  float phase = abs(params.x) <= 1.0 ? coord.y - params.x * coord.x : coord.x - coord.y / params.x;
  if (abs(mod(phase, params.y)) < 1.0) return vec4(0.0, 0.0, 0.0, 1.0);
  return vec4(mix(color.rgb, tint, intensity), color.a);
}
#endif
