#include <paints>
PAINT vec3 diffuse;
PAINT float opacity;
PAINT vec3 specular;
PAINT float shininess;
PAINT vec3 emissive;
// Level of the environment map that is as blurred as the surface.
PAINT float reflMipIndex;
PAINT float reflectivity;
#ifdef HAS_PAINTS
bool isMetal;
#elif defined(METAL)
const bool isMetal = true;
#else
const bool isMetal = false;
#endif

// First in main.
void takePaint() {
#ifdef HAS_PAINTS
  vec4 a = paints[4 * part.y];
  vec4 b = paints[4 * part.y + 1];
  vec4 c = paints[4 * part.y + 2];
  diffuse = a.rgb;
  opacity = a.a;
  specular = b.rgb;
  reflMipIndex = b.a;
  emissive = c.rgb;
  isMetal = c.a < 0.0;
  reflectivity = isMetal ? -1.0 - c.a : c.a;
#if MAX_DIR_LIGHTS + MAX_POINT_LIGHTS + MAX_SPOT_LIGHTS > 0
  shininess = paints[4 * part.y + 3].x;
#endif
#endif
}
