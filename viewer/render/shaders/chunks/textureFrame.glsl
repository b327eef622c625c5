// Where the two directions of a texture point on the surface, in the camera's space. No vertex tells: the screen's
// derivatives do. Both are 0 without texture coordinates.
void textureFrame(const in vec2 at, out vec3 tangent, out vec3 bitangent) {
  vec3 alongX = dFdx(-vViewPosition);
  vec3 alongY = dFdy(-vViewPosition);
  vec2 atX = dFdx(at);
  vec2 atY = dFdy(at);
  // Negative where the texture is mirrored on the screen.
  float turn = sign(atX.x * atY.y - atY.x * atX.y);
  tangent = turn * (alongX * atY.y - alongY * atX.y);
  bitangent = turn * (alongY * atX.x - alongX * atY.x);
  tangent /= max(length(tangent), 1e-20);
  bitangent /= max(length(bitangent), 1e-20);
}

// Turned by what a texture holds: the new normal's parts along the texture's directions and along the old normal.
vec3 turnedNormal(const in vec3 normal, const in vec2 at, const in vec3 towards) {
  vec3 tangent;
  vec3 bitangent;
  textureFrame(at, tangent, bitangent);
  if (tangent == vec3(0.0)) return normal;
  return normalize(tangent * towards.x + bitangent * towards.y + normal * towards.z);
}
