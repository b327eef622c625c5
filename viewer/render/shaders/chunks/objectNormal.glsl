#ifdef UNPACK_NORMALS
  vec3 objectNormal = decodeNormal(normal);
#else
  vec3 objectNormal = normal;
#endif
#ifdef FLIP_SIDED
  objectNormal = -objectNormal;
#endif
