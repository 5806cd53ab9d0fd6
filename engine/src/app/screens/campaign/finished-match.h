// What is left of a match when it is over.
#pragma once

#include <array>

#include "data/campaigns/campaign.h"

namespace zq {
struct World;
}

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

struct CampaignState;

struct FinishedMatch {
  data::campaign::SessionKind kind = data::campaign::SessionKind::none;
  i32 outcome = 0;  // a `sim::scenario::Outcome`
  u32 tick = 0;
  u8 local_player = 0;
  u8 side = 0;           // that he played
  bool watched = false;  // he only did that
  u8 leave_reason = 0;   // why the player left it, of a match with other machines
  std::array<u8, 256> interface_colours{};
  i32 mission = 0;  // of a campaign

  bool won() const;
};

// But for its tick and its colours, which the program knows.
FinishedMatch finished_match(const sim::match_runtime::Match&, const CampaignState&, data::campaign::SessionKind,
                             i32 outcome);

}  // namespace zq::app
