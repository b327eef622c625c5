#ifdef HAS_MAPS
varying vec2 vUv;
#endif
#ifdef OMBRELWOOD
varying vec3 vUvw;
#endif

#include <placeVertex>

void main() {
#ifdef HAS_MAPS
  vUv = uv;
#endif
#ifdef OMBRELWOOD
  vUvw = uvw;
#endif
  placeVertex();
}
