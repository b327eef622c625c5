uniform sampler2D tDiffuse;
varying vec2 vUv;

void main() {
  OUT_COLOR = texture2D(tDiffuse, vUv);
}
