// Weight of a tap in a blur of `radius` taps to each side: three standard deviations.
float gaussian(const in float tap, const in float radius) {
  float deviation = (2.0 * radius + 1.0) / 6.0;
  float variance = deviation * deviation;
  return exp(-tap * tap / (2.0 * variance)) / sqrt(6.28318530718 * variance);
}
