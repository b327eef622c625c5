// Values of a surface. Of parts that are drawn together, each has the number of its own paint.
#ifdef HAS_PAINTS
uniform vec4 paints[PAINT_VECTORS];
#define PAINT
#else
#define PAINT uniform
#endif
