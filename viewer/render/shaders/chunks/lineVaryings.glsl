// What the vertices of a shape tell its pixels.
varying vec4 fsColor;
varying vec4 dbId;
// All lengths that follow are device pixels. In space, those of lines are multiplied by the depth, and those of arcs are
// units of the drawing; a half width below zero is pixels.
// From the middle of the shape. Of a picture the place in it, from 0 to 1; of a border above 0 towards its area.
varying vec2 fsOffset;
// Segment: distance from the start, and length. Arc: start and end angle, and radii.
varying vec4 fsShape;
// Kind of shape, half width, and how much of it shows. Of a border the whole width of its area.
varying vec3 fsKind;
// Half of what a stroke is wide, as it is drawn. Thinner than a pixel that is wider than it should be, the thinnest most
// of all, so that each can be seen and a wider one still looks wider.
float seenHalfWidth(const in float halfWidth) {
  return max(halfWidth, 0.3 + 0.4 * halfWidth);
}

#ifdef IN_SPACE
// Arc: what a unit along each of its axes covers on the screen, in device pixels times the depth squared.
varying vec4 fsSeen;
#endif
