// Lifts a colour by less than one step of 8 bits, differently for each pixel of a 4 x 4 block, so that gradients
// show no bands.
vec3 orderedDithering(const in vec3 color) {
  vec2 at = floor(mod(gl_FragCoord.xy, 4.0));
  // Arrays can't be indexed here: rows and columns are picked by comparing.
  vec4 column = at.x < 0.5 ? vec4(1.0, 13.0, 4.0, 16.0)
    : at.x < 1.5 ? vec4(9.0, 5.0, 12.0, 8.0)
    : at.x < 2.5 ? vec4(3.0, 15.0, 2.0, 14.0)
    : vec4(11.0, 7.0, 10.0, 6.0);
  float value = at.y < 0.5 ? column.x : at.y < 1.5 ? column.y : at.y < 2.5 ? column.z : column.w;
  return color + value / 17.0 / 256.0;
}
