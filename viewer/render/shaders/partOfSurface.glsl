// Of a surface that `partPlaces` has placed: the number of its part and of its paint, and whether it is a back.
flat varying highp ivec3 part;
uniform sampler2D ids;
#define ID_OF_PART texelFetch(ids, ivec2(part.x % PARTS_PER_LINE, part.x / PARTS_PER_LINE), 0)
#define IS_FRONT (gl_FrontFacing == (part.z == 0))
