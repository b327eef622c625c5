varying vec2 vUv;
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif

void main() {
  vUv = uv;
#if NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}
