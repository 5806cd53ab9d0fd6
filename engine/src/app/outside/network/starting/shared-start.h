// From the battle room into the match: the host's order of seats, its seed and start positions, and the loading.
#pragma once

#include <span>
#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct NetworkPlay;

void announce_shared_start(NetworkPlay&);  // when the room ends; the host tells the others
void build_shared_match(NetworkPlay&);     // a failure leads back to the main menu, with its reason
void net_load_progress(NetworkPlay&, std::span<const u8> progress);
// By the name of its file, or by the one that its description gives it.
bool select_map_named(Runtime&, const std::string& name);

}  // namespace zq::app
