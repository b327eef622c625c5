varying vec3 vViewPosition;
#ifndef FLAT_SHADED
varying vec3 vNormal;
#endif
#if defined(USE_MAP) || defined(USE_SPECULARMAP)
uniform mat3 texMatrix;
varying vec2 vUv;
#endif
#if defined(USE_BUMPMAP) || defined(USE_NORMALMAP)
uniform mat3 texMatrixBump;
varying vec2 vUvBump;
#endif
#ifdef USE_ALPHAMAP
uniform mat3 texMatrixAlpha;
varying vec2 vUvAlpha;
#endif
#if MAX_SPOT_LIGHTS > 0 || NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif
#ifdef USE_COLOR
varying vec3 vColor;
#endif
#ifdef MRT_NORMALS
varying float depth;
#endif
#ifdef HAS_COPIES
flat varying vec4 dbId;
#endif

#ifdef UNPACK_NORMALS
#include <packNormals>
#endif

void main() {
#if defined(USE_MAP) || defined(USE_SPECULARMAP)
  vUv = (texMatrix * vec3(uv, 1.0)).xy;
#endif
#if defined(USE_BUMPMAP) || defined(USE_NORMALMAP)
  vUvBump = (texMatrixBump * vec3(uv, 1.0)).xy;
#endif
#ifdef USE_ALPHAMAP
  vUvAlpha = (texMatrixAlpha * vec3(uv, 1.0)).xy;
#endif
#ifdef USE_COLOR
  vColor = color;
#ifdef GAMMA_INPUT
  vColor *= vColor;
#endif
#endif
#ifndef FLAT_SHADED
#include <objectNormal>
  vNormal = normalize(normalMatrix * objectNormal);
#endif
#if MAX_SPOT_LIGHTS > 0 || NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
  vec4 viewPosition = modelViewMatrix * vec4(position, 1.0);
  vViewPosition = -viewPosition.xyz;
#ifdef MRT_NORMALS
  depth = viewPosition.z;
#endif
#ifdef HAS_COPIES
  dbId = copyId();
#endif
  gl_Position = projectionMatrix * viewPosition;
}
