/*
 * Carries the chosen options over into the rules of a game.
 */
#include "sim/match-runtime/session.h"

namespace zq::sim::session {

void apply_session_flags(Game& game, i32 commander_rule, u32 mapping, u32 line_of_sight, u32 altitude) {
  game.commander_rule = commander_rule;
  constexpr u8 chosen = sight_flag::hides_ground | sight_flag::altitude;
  // Bits outside `chosen` stay as they were. Only bit 0 counts: a 2 adds nothing.
  game.sight_rules =
      static_cast<u8>((game.sight_rules & ~chosen) | (mapping & 1 ? sight_flag::mapping : 0) |
                      (line_of_sight & 1 ? sight_flag::line_of_sight : 0) | (altitude & 1 ? sight_flag::altitude : 0));
}

}  // namespace zq::sim::session
