varying vec3 vViewPosition;
#ifndef FLAT_SHADED
varying vec3 vNormal;
#endif
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

#ifdef UNPACK_NORMALS
#include <packNormals>
#endif

void main() {
#ifndef FLAT_SHADED
#include <objectNormal>
  vNormal = normalize(normalMatrix * objectNormal);
#endif
#if NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
  vec4 viewPosition = modelViewMatrix * vec4(position, 1.0);
  vViewPosition = -viewPosition.xyz;
  gl_Position = projectionMatrix * viewPosition;
}
