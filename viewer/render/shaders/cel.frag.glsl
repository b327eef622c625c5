// Black lines where objects, surfaces or depths change, and few steps of brightness between them.
uniform sampler2D tDiffuse;
uniform sampler2D tDepth;
uniform sampler2D tID;
uniform vec2 resolution;
uniform float cameraNear;
uniform float cameraFar;
varying vec2 vUv;

#include <viewPosition>

vec4 quantize(const in vec4 color) {
  vec3 squared = color.rgb * color.rgb;
  float brightest = max(squared.r, max(squared.g, squared.b));
  squared *= floor(8.0 * brightest + 0.5) / max(8.0 * brightest, 1e-6);
  return vec4(sqrt(squared), 1.0);
}

vec3 reconstructCSFaceNormal(const in vec3 position) {
  vec3 normal = cross(dFdy(position), dFdx(position));
  return normal / max(length(normal), 1e-20);
}

float normalDiff(const in vec3 a, const in vec3 b) {
  return acos(clamp(dot(a, b), -1.0, 1.0));
}

float linearDepth(const in float z) {
  return -(z + cameraNear) / (cameraFar - cameraNear);
}

void main() {
  vec4 color = quantize(texture2D(tDiffuse, vUv));
  vec3 id = texture2D(tID, vUv).rgb;
  vec3 center = texture2D(tDepth, vUv).xyz;
  vec3 normal = recoverNormal(center.xy);
  vec3 faceNormal = reconstructCSFaceNormal(reconstructCSPosition(gl_FragCoord.xy, center.z));
  float depth = linearDepth(center.z);

  bool isObjectEdge = false;
  float bend = 0.0;
  float faceBend = 0.0;
  float jump = 0.0;
  // All neighbours are read for every pixel: a derivative behind a branch has no defined value.
  for (int i = 0; i < 9; i++) {
    if (i == 4) continue;
    float row = floor((float(i) + 0.5) / 3.0) - 1.0;
    vec2 offset = vec2(float(i) - row * 3.0 - 4.0, row);
    float weight = offset.x == 0.0 || offset.y == 0.0 ? 2.0 : 1.0;
    vec2 at = vUv + offset * resolution;
    if (texture2D(tID, at).rgb != id) isObjectEdge = true;
    vec3 near = texture2D(tDepth, at).xyz;
    vec3 position = reconstructCSPosition(gl_FragCoord.xy + offset, near.z);
    bend += weight * normalDiff(recoverNormal(near.xy), normal);
    faceBend += weight * normalDiff(reconstructCSFaceNormal(position), faceNormal);
    jump += weight * abs(linearDepth(near.z) - depth);
  }
  float change = abs(dFdx(jump)) + abs(dFdy(jump));

  // Depths in half floats have steps everywhere.
  bool isDepthEdge = DEPTH_ERROR == 0.0 && (change > 0.004 || faceBend > 2.2);
  bool isSurfaceEdge = center.z != 0.0 && (isDepthEdge || bend > 2.0);
  OUT_COLOR = isObjectEdge || isSurfaceEdge ? vec4(0.0, 0.0, 0.0, 1.0) : color;
}
