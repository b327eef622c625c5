uniform sampler2D tDiffuse;
uniform float sceneAlpha;
uniform sampler2D tAO;
uniform int useAO;
uniform sampler2D tGhosts;
uniform int useGhosts;
uniform float ghostAlpha;
uniform sampler2D tSelection;
uniform int useSelection;
uniform sampler2D tOverlay;
uniform int useOverlay;
uniform sampler2D tID;
uniform int objID;
uniform vec3 objIDv3;
uniform float highlightIntensity;
uniform vec2 resolution;
uniform int highlightRange;
uniform int objIDStart;
uniform int objIDEnd;
varying vec2 vUv;

#include <tonemap>

// One ghost looks as it is. Many of them stay a light hint of the building, and veil what is shown no more than one.
vec3 behindGhosts(const in vec4 scene) {
  vec4 ghosts = texture2D(tGhosts, vUv);
  float most = mix(mix(ghostAlpha, ghosts.a, 0.3), ghostAlpha, scene.a);
  return mix(scene.rgb, ghosts.rgb / max(ghosts.a, 0.001), min(ghosts.a, most));
}

// Strengthens the outline of a selection by one pixel inside and one outside. The inside gets a negative alpha.
vec4 selectionAt(const in vec2 at) {
  vec4 center = texture2D(tSelection, at);
  bool isEmpty = center.a <= 0.0;

  float count = 0.0;
  float maxAlpha = 0.0;
  vec4 found = center;
  for (int i = 0; i < 9; i++) {
    if (i == 4) continue;
    float row = floor((float(i) + 0.5) / 3.0);
    vec4 near = texture2D(tSelection, at + vec2(float(i) - row * 3.0 - 1.0, row - 1.0) * resolution);
    maxAlpha = max(maxAlpha, near.a);
    if (isEmpty ? near.a > 0.0 : near.a <= 0.0) {
      count += 1.0;
      if (isEmpty) found = near;
    }
  }
  if (count == 0.0) return isEmpty ? center : vec4(center.rgb, -center.a);

  float brightest = max(max(found.r, found.g), max(found.b, 1e-6));
  return vec4(sqrt(found.rgb / brightest), 0.5 + 0.5 * maxAlpha * 0.125 * count);
}

bool isHighlighted() {
  if (highlightRange == 0) {
    if (objID == 0) return false;
    vec3 difference = abs(texture2D(tID, vUv).rgb - objIDv3);
    return max(difference.r, max(difference.g, difference.b)) < 0.001;
  }
  vec3 bytes = floor(texture2D(tID, vUv).rgb * 255.0 + 0.5);
  float id = dot(bytes, vec3(1.0, 256.0, 65536.0));
  return id >= float(objIDStart) && id <= float(objIDEnd);
}

void main() {
  vec4 texel = texture2D(tDiffuse, vUv);
  float alpha = sceneAlpha;
  if (useAO != 0) texel.rgb *= texture2D(tAO, vUv).r;
  if (useGhosts != 0) texel.rgb = behindGhosts(texel);

  if (useSelection != 0) {
    vec4 selection = selectionAt(vUv);
    if (selection.a < 0.0) {
      selection.a = -selection.a;
#ifdef IS_2D
      // Letters stay readable on a room that is marked, whatever colours they have.
      selection.a *= 0.35;
#else
      // Under an opaque selection the model shows through in grey, so that its details stay visible.
      if (selection.a >= 0.99) {
        selection.a = 0.75;
        texel.rgb = vec3(luminance_post(texel.rgb));
      }
#endif
    } else if (selection.a > 0.0) {
      alpha = 1.0;
    }
    texel.rgb = mix(texel.rgb, sqrt(selection.rgb), selection.a);
  }
  if (useOverlay != 0) {
    vec4 overlay = texture2D(tOverlay, vUv);
    texel.rgb = mix(texel.rgb, sqrt(overlay.rgb), overlay.a);
    if (overlay.a > 0.0) alpha = 1.0;
  }

  if (isHighlighted()) {
#ifdef IS_2D
    texel.rgb = mix(texel.rgb, vec3(1.0, 1.0, 0.0), highlightIntensity * 0.25);
#else
    texel.rgb += highlightIntensity * 0.2;
#endif
  }
  OUT_COLOR = vec4(texel.rgb, alpha);
}
