#include "app/output/captures.h"

namespace zq::app {

void capture_film_frame(Runtime&) {}

}  // namespace zq::app
