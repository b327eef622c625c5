#if defined(USE_MAP) || defined(USE_SPECULARMAP) || defined(USE_ALPHAMAP)
uniform vec4 offsetRepeat;
varying vec2 vUv;
#endif
#ifdef USE_COLOR
varying vec3 vColor;
#endif
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif
#ifdef USE_ENVMAP
varying vec3 vViewPosition;
varying vec3 vNormal;
#ifdef UNPACK_NORMALS
#include <packNormals>
#endif
#endif
#ifdef DASHED
attribute float lineDistance;
uniform float scale;
varying float vLineDistance;
#endif

void main() {
#if defined(USE_MAP) || defined(USE_SPECULARMAP) || defined(USE_ALPHAMAP)
  vUv = uv * offsetRepeat.zw + offsetRepeat.xy;
#endif
#ifdef USE_COLOR
  vColor = color;
#endif
#if NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
#ifdef DASHED
  vLineDistance = scale * lineDistance;
#endif
  vec4 viewPosition = modelViewMatrix * vec4(position, 1.0);
#ifdef USE_ENVMAP
#include <objectNormal>
  vNormal = normalMatrix * objectNormal;
  vViewPosition = -viewPosition.xyz;
#endif
  gl_Position = projectionMatrix * viewPosition;
}
