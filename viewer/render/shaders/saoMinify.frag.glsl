uniform sampler2D tDiffuse;
uniform vec2 resolution;

void main() {
  vec2 pixel = floor(gl_FragCoord.xy);
  OUT_COLOR = texture2D(tDiffuse, (2.0 * pixel + 2.0 + mod(pixel, 2.0)) * resolution * 0.5);
}
