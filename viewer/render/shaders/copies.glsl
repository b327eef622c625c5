// Copies of one geometry, drawn at once. The columns lead from each copy to the camera; their last numbers, which would
// be 0, 0, 0, 1, hold the id of its object as a colour.
uniform vec4 copies[4 * MOST_COPIES];
uniform mat4 cameraToWorld;

mat4 copyToCamera() {
  int at = 4 * gl_InstanceID;
  return mat4(
    vec4(copies[at].xyz, 0.0),
    vec4(copies[at + 1].xyz, 0.0),
    vec4(copies[at + 2].xyz, 0.0),
    vec4(copies[at + 3].xyz, 1.0)
  );
}

vec4 copyId() {
  int at = 4 * gl_InstanceID;
  return vec4(copies[at].w, copies[at + 1].w, copies[at + 2].w, copies[at + 3].w);
}

// Up to its length the inverse transpose, also of what is squeezed flat.
mat3 copyNormals(const in mat3 m) {
  vec3 first = cross(m[1], m[2]);
  float turn = dot(m[0], first) < 0.0 ? -1.0 : 1.0;
  return mat3(first * turn, cross(m[2], m[0]) * turn, cross(m[0], m[1]) * turn);
}

#define modelViewMatrix copyToCamera()
#define modelMatrix (cameraToWorld * copyToCamera())
#define normalMatrix copyNormals(mat3(copyToCamera()))
