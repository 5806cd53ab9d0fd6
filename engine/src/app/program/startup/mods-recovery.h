// Mods recovery: what an install that was cut short has left in the player's Mods folder is settled before the mods are
// looked for.
#pragma once

namespace zq::app {

struct Options;

void settle_mods_folder(const Options& options);
void finish_mod_change_between_runs();

}  // namespace zq::app
