// The program's part in a match: what is heard and shown of it, and which keys it asks for.
#pragma once

namespace zq::app {

class Runtime;

void bind_match_hooks(Runtime&);

}  // namespace zq::app
