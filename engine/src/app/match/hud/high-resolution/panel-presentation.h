// Panel presentation: the menu of a match and its question in high resolution, where the player has it.
#pragma once

#include "ui/dialogs/dialog-stack.h"
#include "ui/presentation/hud/presentation-hud.h"

namespace zq::app {

class Runtime;

// As large as `place`. Empty without a pack of pictures, and for a panel that holds more than buttons and labels.
present::world_renderer::Surface present_match_panel(Runtime&, const ui::frontend_dialogs::Dialog& dialog,
                                                     const ui::frontend_renderer::SourceRect& place);

}  // namespace zq::app
