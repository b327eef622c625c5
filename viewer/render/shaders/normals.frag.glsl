varying vec3 vViewPosition;
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

#include <cutPlanes>
#ifdef FLAT_SHADED
#include <flatNormal>
#else
varying vec3 vNormal;
#endif

void main() {
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif
#ifdef FLAT_SHADED
  vec3 normal = flatNormal(vViewPosition);
#else
  vec3 normal = normalize(gl_FrontFacing ? vNormal : -vNormal);
#endif
  OUT_NORMAL_DEPTH = vec4(normal.xy, max(-vViewPosition.z, LOWEST_DEPTH), 1.0);
}
