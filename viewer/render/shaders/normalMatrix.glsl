// Up to its length the inverse transpose, also of what is squeezed flat.
mat3 normalsOf(const in mat4 place) {
  vec3 x = place[0].xyz;
  vec3 y = place[1].xyz;
  vec3 z = place[2].xyz;
  float turn = dot(x, cross(y, z)) < 0.0 ? -1.0 : 1.0;
  return mat3(cross(y, z) * turn, cross(z, x) * turn, cross(x, y) * turn);
}

#define normalMatrix normalsOf(modelViewMatrix)
