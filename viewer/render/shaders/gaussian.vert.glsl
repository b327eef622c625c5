varying vec2 vUv;

void main() {
#if defined(HORIZONTAL) && defined(FLIP_UV)
  vUv = vec2(uv.x, 1.0 - uv.y);
#else
  vUv = uv;
#endif
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}
