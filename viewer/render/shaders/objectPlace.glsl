// One object: its place comes with the draw.
uniform mat4 modelMatrix;
uniform mat4 modelViewMatrix;
