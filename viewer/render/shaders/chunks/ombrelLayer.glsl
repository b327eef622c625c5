// A layer of tiny mirrors.
const float PI = 3.14159265359;

struct Layer {
  vec3 normal;
  // Along the streaks and across them.
  vec3 tangent;
  vec3 bitangent;
  // Roughness in these two directions.
  vec2 alpha;
  // Reflectance when seen head-on.
  vec3 headOn;
};

// The rest of a reflectance of 1 comes in as one looks along the surface.
vec3 Fresnel_Schlick(const in vec3 headOn, const in float cosine) {
  float rest = 1.0 - clamp(cosine, 0.0, 1.0);
  float square = rest * rest;
  return headOn + (1.0 - headOn) * (square * square * rest);
}

// The same for light from everywhere. A rough surface stays as it is head-on.
vec3 Fresnel_Rough(const in vec3 headOn, const in float cosine, const in float alpha) {
  float rest = 1.0 - clamp(cosine, 0.0, 1.0);
  float square = rest * rest;
  vec3 most = mix(vec3(1.0), headOn, min(0.7, alpha) / 0.7);
  return headOn + (most - headOn) * (square * square * rest);
}

vec2 RoughnessToAlpha(const in float roughness, const in float anisotropy) {
  float across = roughness * (1.0 - anisotropy);
  return clamp(vec2(roughness * roughness, across * across), 0.001, 1.0);
}

// Directions of streaks on a surface whose texture tells none. They lie still in the world.
void streaksOf(const in vec3 normal, out vec3 tangent, out vec3 bitangent) {
  vec3 inWorld = (viewMatrixInverse * vec4(normal, 0.0)).xyz;
  float side = inWorld.z < 0.0 ? -1.0 : 1.0;
  vec3 t = side * inWorld;
  float h = 1.0 / (1.0 + t.z);
  float a = h * t.y;
  float b = -a * t.x;
  tangent = side * (viewMatrix * vec4(t.z + a * t.y, b, -t.x, 0.0)).xyz;
  bitangent = side * (viewMatrix * vec4(b, t.z + h * t.x * t.x, -t.y, 0.0)).xyz;
}

Layer layerOf(
  const in vec3 normal, const in float roughness, const in float anisotropy, const in float rotation,
  const in vec3 headOn
) {
  vec3 tangent = vec3(0.0);
  vec3 bitangent;
#ifdef HAS_MAPS
  textureFrame(vUv, tangent, bitangent);
#endif
  if (tangent == vec3(0.0)) streaksOf(normal, tangent, bitangent);
  // A map may have turned the normal: the frame follows it.
  vec3 along = normalize(tangent - normal * dot(tangent, normal));
  vec3 across = cross(normal, along);
  if (dot(across, bitangent) < 0.0) across = -across;
  float c = cos(rotation);
  float s = sin(rotation);
  vec2 alpha = RoughnessToAlpha(roughness, anisotropy);
  return Layer(normal, c * along - s * across, s * along + c * across, alpha, headOn);
}

// Part of the light that does not hit a mirror's back.
float G1_GGX(const in float cosine, const in float alpha) {
  return 2.0 / (1.0 + sqrt(1.0 + alpha * alpha * (1.0 / (cosine * cosine) - 1.0)));
}

// The light that goes from a lamp to the camera, for each unit that arrives.
vec3 MicrofacetLobe(const in Layer layer, const in vec3 toLight, const in vec3 toCamera) {
  float lightCosine = dot(layer.normal, toLight);
  float cameraCosine = dot(layer.normal, toCamera);
  if (min(lightCosine, cameraCosine) <= 0.0001) return vec3(0.0);
  vec3 between = normalize(toLight + toCamera);
  vec2 alpha = layer.alpha;
  vec3 local = vec3(
    dot(between, layer.tangent) / alpha.x,
    dot(between, layer.bitangent) / alpha.y,
    dot(between, layer.normal));
  float spread = dot(local, local);
  float widest = max(alpha.x, alpha.y);
  float facing = 1.0 / (PI * alpha.x * alpha.y * spread * spread);
  float open = G1_GGX(lightCosine, widest) * G1_GGX(cameraCosine, widest);
  return Fresnel_Schlick(layer.headOn, dot(toCamera, between))
    * (facing * open / (4.0 * lightCosine * cameraCosine));
}

#ifdef USE_ENVMAP
// What the surroundings look like in the layer. The levels of their map stand for Phong exponents, from 512 down to 1
// in ten steps.
vec3 mirroredIn(const in Layer layer, const in vec3 toCamera) {
  float exponent = clamp(2.56 / layer.alpha.x - 7.0, 1.0, 512.0);
  float level = 6.0 * (1.0 - (log2(exponent) + 0.5) / 10.0);
  return sampleReflection(reflect(-toCamera, layer.normal), level);
}
#endif
