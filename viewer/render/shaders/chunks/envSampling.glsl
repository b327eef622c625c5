uniform float envRotationSin;
uniform float envRotationCos;

// Turns a direction about the vertical axis, as the environment is turned.
vec3 adjustLookupVector(const in vec3 direction) {
  return vec3(
    envRotationCos * direction.x - envRotationSin * direction.z,
    direction.y,
    envRotationSin * direction.x + envRotationCos * direction.z);
}
