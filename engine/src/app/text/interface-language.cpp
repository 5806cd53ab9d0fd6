/*
 * Starting the language does nothing here and leaves the Runtime unchanged.
 */
#include "app/text/interface-language.h"

namespace zq::app {

void start_language(Runtime&) {}

}  // namespace zq::app
