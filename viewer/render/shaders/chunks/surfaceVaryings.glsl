// What `placeVertex` tells `placedSurface`.
varying vec3 vViewPosition;
#ifndef FLAT_SHADED
varying vec3 vNormal;
#endif
#if MAX_SPOT_LIGHTS > 0 || NUM_CUTPLANES > 0
varying vec3 vWorldPosition;
#endif
