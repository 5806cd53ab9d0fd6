// Match messages: the log of a match as the program writes it, and what units report.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/match/battle-panels/status-line.h"
#include "app/match/view/camera/match-camera.h"
#include "data/unit-announcements.h"
#include "view/messages.h"

namespace zq::app {

class Runtime;

struct MatchMessages {
  u32 random = 1;  // chooses among phrases only
  // By place in the log, where a reported unit has fallen. The next one takes its number.
  std::array<std::optional<MapPoint>, sim::messages::ring_size> fallen;
  StatusLine status;
};

// What the rules of the log ask of the program; extensions may change it.
sim::messages::Hooks message_hooks(Runtime&);
void bind_message_log(Runtime&);  // for each new match

// Without a match these do nothing.
void post_match_message(Runtime&, std::string_view text, u8 kind, u16 unit, u8 player);
// Under the unit's name.
void post_unit_report(Runtime&, u16 unit, std::string_view report,
                      data::UnitAnnouncementCategory why = data::UnitAnnouncementCategory::none);
std::vector<std::string> match_message_lines(Runtime&);  // oldest first

}  // namespace zq::app
