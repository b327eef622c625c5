uniform vec2 uResolution;
varying vec2 vUv;
varying vec4 vCorners;

void main() {
  vUv = uv;
  vCorners = vec4(uv - 0.5 * uResolution, uv + 0.5 * uResolution);
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}
