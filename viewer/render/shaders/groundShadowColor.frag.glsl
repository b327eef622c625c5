uniform sampler2D tDepth;
uniform vec4 uShadowColor;
varying vec2 vUv;

#include <packDepth>

void main() {
  OUT_COLOR = vec4(uShadowColor.rgb, uShadowColor.a * unpackDepth(texture2D(tDepth, vUv)));
}
