// Colours as they are, without light. Nothing but the colour is written: normals, depths and ids stay.
uniform vec3 diffuse;
uniform float opacity;
#ifdef USE_MAP
uniform sampler2D map;
#endif
#ifdef USE_ALPHAMAP
uniform sampler2D alphaMap;
#endif
#if defined(USE_MAP) || defined(USE_ALPHAMAP)
varying vec2 vUv;
#endif
#ifdef USE_COLOR
varying vec3 vColor;
#endif
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif
#ifdef DASHED
uniform float dashSize;
uniform float totalSize;
varying float vLineDistance;
#endif

#include <cutPlanes>

void main() {
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif
#ifdef DASHED
  if (mod(vLineDistance, totalSize) > dashSize) discard;
#endif

  vec4 color = vec4(diffuse, opacity);
#ifdef USE_MAP
  vec4 texel = GET_MAP(vUv);
#ifdef MAP_INVERT
  texel.rgb = 1.0 - texel.rgb;
#endif
  color *= texel;
#endif
#ifdef USE_COLOR
  color.rgb *= vColor;
#endif
#ifdef USE_ALPHAMAP
  color.a *= GET_ALPHAMAP(vUv).r;
#endif
#ifdef ALPHATEST
  if (color.a < ALPHATEST) discard;
#endif

  OUT_COLOR = color;
}
