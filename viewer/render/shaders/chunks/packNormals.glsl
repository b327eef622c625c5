#define kPI 3.14159265358979

// Longitude about the z axis and height, both from 0 to 1.
vec2 encodeNormal(const in vec3 normal) {
  return vec2((atan(normal.y, normal.x) / kPI + 1.0) * 0.5, (normal.z + 1.0) * 0.5);
}

vec3 decodeNormal(const in vec2 encoded) {
  float longitude = (encoded.x * 2.0 - 1.0) * kPI;
  float z = encoded.y * 2.0 - 1.0;
  return vec3(vec2(cos(longitude), sin(longitude)) * sqrt(max(0.0, 1.0 - z * z)), z);
}
