uniform samplerCube labels;
varying vec3 direction;

void main() {
  OUT_COLOR = textureCube(labels, direction);
}
