#if defined(USE_MAP) || defined(USE_ALPHAMAP)
uniform vec4 offsetRepeat;
varying vec2 vUv;
#endif
#ifdef USE_COLOR
varying vec3 vColor;
#endif
#if NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif
#ifdef DASHED
attribute float lineDistance;
uniform float scale;
varying float vLineDistance;
#endif

void main() {
#if defined(USE_MAP) || defined(USE_ALPHAMAP)
  vUv = uv * offsetRepeat.zw + offsetRepeat.xy;
#endif
#ifdef USE_COLOR
  vColor = color;
#endif
#if NUM_CUTPLANES > 0
  vWorldPosition = (modelMatrix * vec4(position, 1.0)).xyz;
#endif
#ifdef DASHED
  vLineDistance = scale * lineDistance;
#endif
  gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
}
