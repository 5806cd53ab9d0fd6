// The preferences file, and the front end's way to its values.
#pragma once

namespace zq::app {

class Runtime;

void load_preference_file(Runtime&);
void flush_preferences(Runtime&);

}  // namespace zq::app
