uniform vec3 color1;
uniform vec3 color2;
varying vec2 vUv;
varying vec3 vColor;

void main() {
  vUv = uv;
  // The triangle is twice as high as the screen, whose upper edge therefore gets the mean of both colours.
  vColor = uv.y == 0.0 ? color2 : color1;
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}
