// Last in main, when `vec4 color` is final. `geomNormal` is that of `placedSurface`.
#ifdef HATCH_PATTERN
  vec2 hatchCoord = gl_FragCoord.xy - hatchShift;
  color = calculateHatchPattern(hatchParams, hatchCoord, color, hatchTintColor, hatchTintIntensity);
#endif
  OUT_COLOR = color;
#ifdef MRT_NORMALS
  // Blending is on for all targets or none: with an alpha of 0, what is translucent leaves this one as it was.
  OUT_NORMAL_DEPTH = vec4(geomNormal.xy, max(-vViewPosition.z, LOWEST_DEPTH), color.a < 1.0 ? 0.0 : 1.0);
#endif
#include <idOutput>
