// Direct light. All directions are in the camera's space and point away from the surface.
#ifdef WRAP_AROUND
uniform vec3 wrapRGB;
#endif

#if MAX_DIR_LIGHTS > 0
uniform vec3 directionalLightColor[MAX_DIR_LIGHTS];
uniform vec3 directionalLightDirection[MAX_DIR_LIGHTS];
#endif
#if MAX_POINT_LIGHTS > 0
uniform vec3 pointLightColor[MAX_POINT_LIGHTS];
uniform vec3 pointLightPosition[MAX_POINT_LIGHTS];
uniform float pointLightDistance[MAX_POINT_LIGHTS];
#endif
#if MAX_SPOT_LIGHTS > 0
uniform vec3 spotLightColor[MAX_SPOT_LIGHTS];
uniform vec3 spotLightPosition[MAX_SPOT_LIGHTS];
uniform vec3 spotLightDirection[MAX_SPOT_LIGHTS];
uniform float spotLightAngleCos[MAX_SPOT_LIGHTS];
uniform float spotLightExponent[MAX_SPOT_LIGHTS];
uniform float spotLightDistance[MAX_SPOT_LIGHTS];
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

float attenuation(const in float distance, const in float reach) {
  return reach > 0.0 ? 1.0 - min(distance / reach, 1.0) : 1.0;
}

DirectLight directLight(const in Surface surface) {
  DirectLight sum = DirectLight(vec3(0.0), vec3(0.0));
#if MAX_POINT_LIGHTS > 0
  for (int i = 0; i < MAX_POINT_LIGHTS; i++) {
    vec3 toLight = (viewMatrix * vec4(pointLightPosition[i], 1.0)).xyz + vViewPosition;
    float distance = max(length(toLight), 1e-6);
    addLight(sum, surface, toLight / distance, pointLightColor[i], attenuation(distance, pointLightDistance[i]));
  }
#endif
#if MAX_SPOT_LIGHTS > 0
  for (int i = 0; i < MAX_SPOT_LIGHTS; i++) {
    vec3 toLight = (viewMatrix * vec4(spotLightPosition[i], 1.0)).xyz + vViewPosition;
    float distance = max(length(toLight), 1e-6);
    float cone = dot(spotLightDirection[i], normalize(spotLightPosition[i] - vWorldPosition));
    if (cone > spotLightAngleCos[i]) {
      float strength = attenuation(distance, spotLightDistance[i]) * pow(max(cone, 0.0), spotLightExponent[i]);
      addLight(sum, surface, toLight / distance, spotLightColor[i], strength);
    }
  }
#endif
#if MAX_DIR_LIGHTS > 0
  for (int i = 0; i < MAX_DIR_LIGHTS; i++) {
    vec3 toLight = normalize((viewMatrix * vec4(directionalLightDirection[i], 0.0)).xyz);
    addLight(sum, surface, toLight, directionalLightColor[i], 1.0);
  }
#endif
  return sum;
}
