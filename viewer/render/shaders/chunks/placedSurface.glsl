// The surface that `placeVertex` has placed.
#include <surfaceVaryings>

// The id of the object as a colour, the lowest byte in red.
#if defined(MRT_ID_BUFFER) || defined(ID_COLOR)
#ifdef HAS_PARTS
#define dbId ID_OF_PART
#else
uniform vec4 dbId;
#endif
#endif

#include <flatNormal>

// In the camera's space, without bumps.
vec3 surfaceNormal() {
#ifdef FLAT_SHADED
  return flatNormal(vViewPosition);
#else
  vec3 normal = normalize(vNormal);
#ifdef DOUBLE_SIDED
  if (!IS_FRONT) normal = -normal;
#endif
  return normal;
#endif
}
