#include <placedSurface>
#include <cutPlanes>

void main() {
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif
  OUT_NORMAL_DEPTH = vec4(surfaceNormal().xy, max(-vViewPosition.z, LOWEST_DEPTH), 1.0);
}
