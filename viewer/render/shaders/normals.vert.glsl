#include <placeVertex>

void main() {
  placeVertex();
}
