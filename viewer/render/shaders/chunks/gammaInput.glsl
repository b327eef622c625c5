vec3 InputToLinear(const in vec3 color) {
#ifdef GAMMA_INPUT
  return color * color;
#else
  return color;
#endif
}

float InputToLinear(const in float value) {
#ifdef GAMMA_INPUT
  return value * value;
#else
  return value;
#endif
}
