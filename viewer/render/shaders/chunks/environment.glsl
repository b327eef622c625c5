// Light of the surroundings, by directions in the camera's space.
#include <gammaInput>
#if defined(ENV_RGBM) || defined(ENV_GAMMA) || defined(IRR_RGBM) || defined(IRR_GAMMA)
uniform float envMapExposure;

// The alpha is a factor for all three channels, which reach 16 times as far with it.
vec3 RGBMDecode(const in vec4 texel, const in float exposure) {
  vec3 root = texel.rgb * texel.a * 16.0;
  return root * root * exposure;
}

vec3 GammaDecode(const in vec4 texel, const in float exposure) {
  return texel.rgb * texel.rgb * exposure;
}
#endif

#if defined(USE_IRRADIANCEMAP) || defined(USE_ENVMAP)
#include <envSampling>

// From the camera's space to the environment's, whose vertical axis is y.
vec3 toEnvironment(const in vec3 direction) {
  return adjustLookupVector((viewMatrixInverse * vec4(direction, 0.0)).xyz);
}
#endif

#ifdef USE_IRRADIANCEMAP
uniform samplerCube irradianceMap;

vec3 sampleIrradiance(const in vec3 normal) {
  vec4 texel = textureCube(irradianceMap, toEnvironment(normal));
#if defined(IRR_GAMMA)
  return GammaDecode(texel, envMapExposure);
#elif defined(IRR_RGBM)
  return RGBMDecode(texel, envMapExposure);
#else
  return InputToLinear(texel.rgb);
#endif
}
#endif

#ifdef USE_ENVMAP
uniform samplerCube envMap;

vec3 sampleReflection(const in vec3 direction, const in float level) {
  vec3 at = toEnvironment(direction);
#if defined(ENV_GAMMA) || defined(ENV_RGBM)
#ifdef HAVE_TEXTURE_LOD
  vec4 texel = textureCubeLodEXT(envMap, at, level);
#else
  vec4 texel = textureCube(envMap, at, level);
#endif
#ifdef ENV_GAMMA
  return GammaDecode(texel, envMapExposure);
#else
  return RGBMDecode(texel, envMapExposure);
#endif
#else
  return InputToLinear(textureCube(envMap, at).rgb);
#endif
}
#endif
