// Many parts of a model at once. Those that follow each other with the same mesh and paint are a run, which is a draw of
// its own within the call.
uniform highp sampler2D places;
uniform vec3 batchOrigin;
uniform vec3 batchFromCamera;
// Of each run the number of its first part, then that of its paint, whether it shows the backs of its triangles, and its
// layer.
#ifdef HAS_DRAW_ID
uniform highp ivec4 runs[MOST_RUNS / 4];
#define RUN runs[gl_DrawID >> 2][gl_DrawID & 3]
#else
uniform highp int run;
#define RUN run
#endif
flat varying highp ivec3 part;

// From the part into the space around its batch.
mat4 placeOfPart() {
  int run = RUN;
  part = ivec3((run & 0xffff) + gl_InstanceID, (run >> 16) & 0xff, (run >> 24) & 1);
  ivec2 at = ivec2(part.x % PARTS_PER_LINE * 3, part.x / PARTS_PER_LINE);
  vec4 a = texelFetch(places, at, 0);
  vec4 b = texelFetch(places, at + ivec2(1, 0), 0);
  vec4 c = texelFetch(places, at + ivec2(2, 0), 0);
  return mat4(vec4(a.xyz, 0.0), vec4(a.w, b.xy, 0.0), vec4(b.zw, c.x, 0.0), vec4(c.yzw, 1.0));
}

mat4 partToWorld() {
  mat4 place = placeOfPart();
  place[3].xyz += batchOrigin;
  return place;
}

mat4 partToCamera() {
  mat4 place = mat4(mat3(viewMatrix)) * placeOfPart();
  place[3].xyz += batchFromCamera;
  place[3].w -= LAYER_DEPTH * float(RUN >> 25);
  return place;
}

#define modelMatrix partToWorld()
#define modelViewMatrix partToCamera()
