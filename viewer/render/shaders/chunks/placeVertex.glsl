// Place and normal of a vertex, for the light, the cut planes and the other outputs. `placedSurface` reads them.
varying vec3 vViewPosition;
#ifndef FLAT_SHADED
varying vec3 vNormal;
#endif
#if MAX_SPOT_LIGHTS > 0 || NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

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
