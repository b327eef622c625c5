// Direct light. All directions are in the camera's space and point away from the surface.
#ifdef WRAP_AROUND
uniform vec3 wrapRGB;
#endif

struct Surface {
  vec3 normal;
  vec3 toCamera;
  float specularStrength;
};

struct DirectLight {
  vec3 diffuse;
  vec3 specular;
};

void addLight(
  inout DirectLight sum, const in Surface surface, const in vec3 toLight, const in vec3 lightColor,
  const in float strength
) {
  float cosine = dot(surface.normal, toLight);
#ifdef WRAP_AROUND
  vec3 weight = mix(vec3(max(cosine, 0.0)), vec3(max(0.5 * cosine + 0.5, 0.0)), wrapRGB);
#else
  vec3 weight = vec3(max(cosine, 0.0));
#endif
  vec3 arriving = InputToLinear(lightColor) * weight * strength;
  sum.diffuse += InputToLinear(diffuse) * arriving;

  // The exponent is one of Phong; for the half vector it is four times as large.
  float exponent = 4.0 * shininess;
  vec3 between = toLight + surface.toCamera;
  between /= max(length(between), 1e-6);
  float highlight = surface.specularStrength * pow(max(dot(surface.normal, between), 0.0), exponent);
  vec3 fresnel = Schlick_v3(InputToLinear(specular), dot(toLight, between));
  sum.specular += fresnel * arriving * highlight * (exponent * 0.125 + 0.25);
}

#include <lamps>

DirectLight directLight(const in Surface surface) {
  DirectLight sum = DirectLight(vec3(0.0), vec3(0.0));
  addLamps(sum, surface);
  return sum;
}
