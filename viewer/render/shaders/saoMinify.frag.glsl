uniform sampler2D tDiffuse;
uniform vec2 sourceSize;

void main() {
  OUT_COLOR = texture2D(tDiffuse, (2.0 * floor(gl_FragCoord.xy) + 0.5) / sourceSize);
}
