// Of the triangle itself, for geometry without normals. A mirrored picture swaps the two derivatives' order, so the
// result is turned to the viewer.
vec3 flatNormal(const in vec3 toCamera) {
  vec3 normal = cross(dFdx(toCamera), dFdy(toCamera));
  normal /= max(length(normal), 1e-20);
  bool isPerspective = projectionMatrix[3][3] == 0.0;
  return dot(normal, isPerspective ? toCamera : vec3(0.0, 0.0, 1.0)) < 0.0 ? -normal : normal;
}
