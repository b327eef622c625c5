// Place and normal of a vertex, for the light, the cut planes and the other outputs. `placedSurface` reads them.
#include <surfaceVaryings>

#ifdef UNPACK_NORMALS
#include <packNormals>
#endif

void placeVertex() {
  mat4 toCamera = modelViewMatrix;
  vec4 viewPosition = toCamera * vec4(position, 1.0);
  vViewPosition = -viewPosition.xyz;
#ifndef FLAT_SHADED
#include <objectNormal>
  vNormal = normalize(normalsOf(toCamera) * objectNormal);
#endif
#if MAX_SPOT_LIGHTS > 0 || NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
  gl_Position = projectionMatrix * viewPosition;
}
