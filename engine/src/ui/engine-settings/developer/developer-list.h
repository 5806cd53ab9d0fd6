// Developer list: which rules of the mod the developer page shows, and which of them are unfolded.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "data/mods/mod-hacks.h"

namespace zq::ui::engine_settings {

struct DeveloperList {
  std::vector<data::mod_profile::HackState> profile_states;  // without what the player changed
  std::vector<u8> open_areas, open_hacks;                    // not 0: unfolded
  bool active_only = false;                                  // hides what is off
};

// A group of standard hacks, which are named by their place among these.
struct HackArea {
  std::string_view key, title;
  std::vector<std::size_t> hacks;
};
std::span<const HackArea> developer_areas();  // by title, and the hacks in each too

// By letters without regard to case, then by their bytes.
bool title_before(std::string_view a, std::string_view b);

const data::mod_profile::HackState& profile_state(const DeveloperList& list, std::size_t hack);

}  // namespace zq::ui::engine_settings
