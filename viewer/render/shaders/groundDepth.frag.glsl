#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

#include <cutPlanes>
#include <packDepth>

void main() {
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif
  // 1 on the ground, 0 at the top of the model. A full 1 would be packed as 0.
  OUT_COLOR = packDepth(clamp(1.0 - gl_FragCoord.z / gl_FragCoord.w, 0.0, 0.999999));
}
