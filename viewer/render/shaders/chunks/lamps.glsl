// All lamps. What each gives is for the shader to say: before this stand its `addLight`, and the `Surface` and the
// `DirectLight` that it knows.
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

float attenuation(const in float distance, const in float reach) {
  return reach > 0.0 ? 1.0 - min(distance / reach, 1.0) : 1.0;
}

void addLamps(inout DirectLight sum, const in Surface surface) {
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
}
