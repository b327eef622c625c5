// Normals from maps. No vertex carries a tangent: the screen's derivatives give the frame.
#if defined(USE_NORMALMAP)
uniform sampler2D normalMap;
uniform vec2 normalScale;

#include <textureFrame>

vec3 bumpedNormal(const in vec3 normal) {
  vec3 texel = GET_NORMALMAP(vUvBump).xyz * 2.0 - 1.0;
  return turnedNormal(normal, vUvBump, vec3(texel.xy * normalScale, texel.z));
}
#elif defined(USE_BUMPMAP)
uniform sampler2D bumpMap;
uniform float bumpScale;

vec3 bumpedNormal(const in vec3 normal) {
  vec2 uvX = dFdx(vUvBump);
  vec2 uvY = dFdy(vUvBump);
  float height = GET_BUMPMAP(vUvBump).x;
  float slopeX = bumpScale * (GET_BUMPMAP(vUvBump + uvX).x - height);
  float slopeY = bumpScale * (GET_BUMPMAP(vUvBump + uvY).x - height);

  vec3 alongX = dFdx(-vViewPosition);
  vec3 alongY = dFdy(-vViewPosition);
  vec3 towardsX = cross(alongY, normal);
  vec3 towardsY = cross(normal, alongX);
  float area = dot(alongX, towardsX);
  vec3 bumped = abs(area) * normal - sign(area) * (slopeX * towardsX + slopeY * towardsY);
  float size = length(bumped);
  return size > 0.0 ? bumped / size : normal;
}
#else
vec3 bumpedNormal(const in vec3 normal) {
  return normal;
}
#endif
