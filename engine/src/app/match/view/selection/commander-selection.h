// The player's commander: selected when a match opens, found again when it has died, followed on demand.
#pragma once

namespace zq::app {

class Runtime;

void select_local_commander(Runtime&);
// With `add` the units that are selected stay so.
void select_and_follow_commander(Runtime&, bool add);
// What happens when the match brings a commander back, or when the player has lost and goes on watching.
void bind_respawn_view(Runtime&);

}  // namespace zq::app
