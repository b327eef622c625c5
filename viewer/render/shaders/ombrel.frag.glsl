#include <placedSurface>
#include <ombrelMaps>
#ifdef OMBRELWOOD
#include <woodPatterns>
#endif
#include <paints>
#include <ombrelValues>
#if TONEMAP_OUTPUT > 0
uniform float exposureBias;
#include <tonemap>
#endif
#include <cutPlanes>
#include <hatchPattern>
#include <environment>
#include <ombrelLayer>
#ifdef OMBRELWOOD
#include <wood>
#endif

struct Surface {
  vec3 toCamera;
  vec3 albedo;
  Layer top;
  // What gets through the top layer and comes back in all directions.
  vec3 diffuse;
#ifdef OMBRELLAYERED
  Layer bottom;
  // How much of what lies below is metal.
  float fraction;
#endif
};

struct DirectLight {
  vec3 sum;
};

void addLight(
  inout DirectLight light, const in Surface surface, const in vec3 toLight, const in vec3 lightColor,
  const in float strength
) {
  float cosine = max(dot(surface.top.normal, toLight), 0.0);
  vec3 color = surface.albedo * MicrofacetLobe(surface.top, toLight, surface.toCamera) * cosine;
  vec3 below = surface.diffuse / PI * cosine;
#ifdef OMBRELLAYERED
  float bottomCosine = max(dot(surface.bottom.normal, toLight), 0.0);
  below = mix(below, MicrofacetLobe(surface.bottom, toLight, surface.toCamera) * bottomCosine, surface.fraction);
  below *= 1.0 - Fresnel_Schlick(surface.top.headOn, cosine);
  below *= 1.0 - Fresnel_Schlick(surface.top.headOn, dot(surface.top.normal, surface.toCamera));
#endif
  light.sum += SRGBToLinear(lightColor) * strength * (color + below);
}

#include <lamps>

#ifdef USE_ENVMAP
vec3 surroundingLight(const in Surface surface) {
#ifdef USE_IRRADIANCEMAP
  vec3 irradiance = sampleIrradiance(surface.top.normal);
#else
  vec3 irradiance = vec3(1.0);
#endif
  Layer top = surface.top;
  float cosine = dot(top.normal, surface.toCamera);
  vec3 below = surface.diffuse * irradiance;
#if defined(OMBRELLAYERED)
  Layer bottom = surface.bottom;
  float bottomCosine = dot(bottom.normal, surface.toCamera);
  vec3 metal = Fresnel_Rough(bottom.headOn, bottomCosine, bottom.alpha.x) * mirroredIn(bottom, surface.toCamera);
  below = mix(below, metal, surface.fraction);
  vec3 reflectance = Fresnel_Schlick(top.headOn, cosine);
#else
  vec3 reflectance = Fresnel_Rough(top.headOn, cosine, top.alpha.x);
#endif
#ifdef OMBRELTRANSPARENT
  below = 0.5 * transparent_color * irradiance;
#endif
  vec3 light = (1.0 - reflectance) * below + reflectance * surface.albedo * mirroredIn(top, surface.toCamera);
#ifdef OMBRELOPAQUE
  light += get_opaque_luminance_modifier() * opaque_luminance;
#endif
  return light;
}
#endif

void main() {
  takePaint();
#if NUM_CUTPLANES > 0
  checkCutPlanes(vWorldPosition);
#endif

  vec3 geomNormal = surfaceNormal();
  Surface surface;
  // In an orthographic view all rays are parallel.
  surface.toCamera = projectionMatrix[3][3] == 0.0 ? normalize(vViewPosition) : vec3(0.0, 0.0, 1.0);
  vec3 normal = dot(geomNormal, surface.toCamera) > 0.0 ? geomNormal : -geomNormal;

  surface.albedo = get_surface_albedo();
  surface.diffuse = vec3(0.0);
  vec3 headOn = vec3(0.04);
  float roughness = get_surface_roughness();
  float anisotropy = get_surface_anisotropy();
  float rotation = get_surface_rotation();
#if defined(OMBRELOPAQUE)
  surface.diffuse = get_opaque_albedo();
  headOn = vec3(get_opaque_f0());
#elif defined(OMBRELMETAL)
  headOn = get_metal_f0();
#elif defined(OMBRELTRANSPARENT)
  float bent = (1.0 - transparent_ior) / (1.0 + transparent_ior);
  headOn = vec3(bent * bent);
#elif defined(OMBRELWOOD)
  surface.diffuse = NoiseWood(roughness);
  anisotropy = 0.0;
  rotation = 0.0;
#elif defined(OMBRELLAYERED)
  surface.diffuse = get_layered_diffuse();
  headOn = vec3(get_layered_f0());
  surface.fraction = get_layered_fraction();
  surface.bottom = layerOf(
    get_layered_normal(normal), get_layered_roughness(), get_layered_anisotropy(), get_layered_rotation(),
    get_layered_bottom_f0());
#endif
  surface.top = layerOf(get_surface_normal(normal), roughness, anisotropy, rotation, headOn);

  float cutout = get_surface_cutout();
  if (cutout < 0.01) discard;
  vec4 color = vec4(0.0, 0.0, 0.0, opacity);
#ifdef OMBRELTRANSPARENT
  bool isAir = transparent_ior == 1.0 && transparent_color == vec3(1.0);
  float covered = max(0.5, mix(1.0, roughness, dot(surface.top.normal, surface.toCamera)));
  color.a *= isAir ? 0.0 : covered * cutout;
#endif

  DirectLight light = DirectLight(vec3(0.0));
  addLamps(light, surface);
  color.rgb = light.sum;
#ifdef USE_ENVMAP
  color.rgb += surroundingLight(surface);
#endif

#if TONEMAP_OUTPUT == 1
  color.rgb = toneMapCanonPLV_WithGamma_WithColorPerserving(exposureBias * color.rgb);
#elif TONEMAP_OUTPUT == 2
  color.rgb = toneMapCanonFilmic_WithGamma(exposureBias * color.rgb);
#endif

#include <finalOutput>
}
