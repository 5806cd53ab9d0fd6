// Does the voice of a briefing obey its button, and fall silent whenever the briefing is left?
#pragma once

namespace zq::app {

class Runtime;

// Clicks through the menus to a mission. Tells each step on the output; throws what went wrong.
void check_briefing_narration(Runtime&);

}  // namespace zq::app
