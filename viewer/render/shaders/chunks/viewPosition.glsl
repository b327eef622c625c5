uniform vec4 projInfo;
uniform float isOrtho;

// Point in the camera's space under a place in the window, in pixels, at a depth that is negative.
vec3 reconstructCSPosition(const in vec2 window, const in float z) {
  return vec3((window * projInfo.xy + projInfo.zw) * mix(z, -1.0, isOrtho), z);
}

// The targets keep x and y; what is seen faces the camera.
vec3 recoverNormal(const in vec2 xy) {
  return vec3(xy, sqrt(max(0.0, 1.0 - dot(xy, xy))));
}
