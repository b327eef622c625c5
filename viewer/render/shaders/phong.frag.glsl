uniform vec3 ambientLightColor;
#if TONEMAP_OUTPUT > 0
uniform float exposureBias;
#endif
#ifdef USE_MAP
uniform sampler2D map;
#endif
#ifdef USE_SPECULARMAP
uniform sampler2D specularMap;
#endif
#if defined(USE_MAP) || defined(USE_SPECULARMAP)
varying vec2 vUv;
#endif
#if defined(USE_BUMPMAP) || defined(USE_NORMALMAP)
varying vec2 vUvBump;
#endif
#ifdef USE_ALPHAMAP
uniform sampler2D alphaMap;
varying vec2 vUvAlpha;
#endif
#ifdef USE_COLOR
varying vec3 vColor;
#endif

float fifthPower(const in float value) {
  float square = value * value;
  return square * square * value;
}

vec3 Schlick_v3(const in vec3 headOn, const in float cosine) {
  return headOn + (1.0 - headOn) * fifthPower(max(1.0 - cosine, 0.0));
}

float Schlick_f(const in float headOn, const in float cosine) {
  return headOn + (1.0 - headOn) * fifthPower(max(1.0 - cosine, 0.0));
}

#include <placedSurface>
#include <cutPlanes>
#include <hatchPattern>
#include <phongPaint>
#include <phongBumps>
#include <environment>
#include <phongLights>
#if TONEMAP_OUTPUT > 0
#include <tonemap>
#endif

#ifdef USE_ENVMAP
#if (defined(USE_BUMPMAP) || defined(USE_NORMALMAP)) && !defined(ENVMAP_MODE_REFLECTION)
#define REFRACTS
uniform float refractionRatio;
#endif

// Lays the reflection of the surroundings over what the material shows by itself.
void addReflection(inout vec4 color, const in Surface surface, const in vec3 geomNormal) {
#ifdef REFRACTS
  vec3 mirrored = refract(-surface.toCamera, surface.normal, refractionRatio);
#else
  vec3 mirrored = reflect(-surface.toCamera, surface.normal);
#endif
  vec3 reflection = sampleReflection(mirrored, reflMipIndex);
  float facing = dot(surface.toCamera, geomNormal);
  facing = facing < -0.01 ? 1.0 : max(facing, 1e-6);

  vec3 headOn = InputToLinear(specular);
  vec3 reflectance = headOn;
  if (!isMetal) {
    // Only a smooth surface turns into a mirror where one looks along it.
    facing = mix(1.0, facing, clamp(2.0 - reflMipIndex / 3.0, 0.0, 1.0));
    reflectance = Schlick_v3(headOn, facing);
    // Glass grows opaque where one looks along it.
    color.a += (Schlick_f(color.a, facing) - color.a) * reflectivity;
    // What is reflected doesn't reach the colour below.
    color.rgb *= 28.0 / 23.0 * (1.0 - fifthPower(1.0 - 0.5 * facing)) * (1.0 - headOn);
  }
  color.rgb += reflection * surface.specularStrength * reflectance;

#ifdef CLEARCOAT
  vec3 coat = sampleReflection(reflect(-surface.toCamera, geomNormal), 0.0);
  color.rgb = (color.rgb + coat * Schlick_f(InputToLinear(reflectivity), facing)) * 0.5;
#endif
}
#endif

void main() {
  takePaint();
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif

  vec4 base = vec4(1.0, 1.0, 1.0, opacity);
#ifdef USE_MAP
  vec4 texel = GET_MAP(vUv);
#ifdef MAP_INVERT
  texel.rgb = 1.0 - texel.rgb;
#endif
  base *= vec4(InputToLinear(texel.rgb), texel.a);
#endif
#ifdef USE_ALPHAMAP
  base.a *= GET_ALPHAMAP(vUvAlpha).r;
#endif
#ifdef ALPHATEST
  if (base.a < ALPHATEST) discard;
#endif

  vec3 geomNormal = surfaceNormal();
  Surface surface;
  surface.normal = bumpedNormal(geomNormal);
  // In an orthographic view all rays are parallel.
  surface.toCamera = projectionMatrix[3][3] == 0.0 ? normalize(vViewPosition) : vec3(0.0, 0.0, 1.0);
#ifdef USE_SPECULARMAP
  surface.specularStrength = GET_SPECULARMAP(vUv).r;
#else
  surface.specularStrength = 1.0;
#endif

  DirectLight light = directLight(surface);
  vec3 linearDiffuse = InputToLinear(diffuse);
#ifdef USE_IRRADIANCEMAP
  light.diffuse += linearDiffuse * sampleIrradiance(surface.normal);
#endif
  vec3 scattered = InputToLinear(emissive) + light.diffuse + ambientLightColor * linearDiffuse;
  vec3 highlight = isMetal ? base.rgb * light.specular : light.specular;
  vec4 color = vec4(base.rgb * scattered + highlight, base.a);
#ifdef USE_COLOR
  color.rgb *= vColor;
#endif
#ifdef USE_ENVMAP
  addReflection(color, surface, geomNormal);
#endif

#if TONEMAP_OUTPUT == 1
  color.rgb = toneMapCanonPLV_WithGamma_WithColorPerserving(exposureBias * color.rgb);
#elif TONEMAP_OUTPUT == 2
  color.rgb = toneMapCanonFilmic_WithGamma(exposureBias * color.rgb);
#endif

#include <finalOutput>
}
