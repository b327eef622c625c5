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
#ifdef USE_COLOR
varying vec3 vColor;
#endif

#include <placeVertex>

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
  placeVertex();
}
