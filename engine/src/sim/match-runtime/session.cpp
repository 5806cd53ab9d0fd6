#include "sim/match-runtime/session.h"

namespace zq::sim::session {

void apply_session_flags(Game& game, i32 commander_rule, u32 mapping, u32 line_of_sight, u32 altitude) {
  game.commander_rule = commander_rule;
  game.sight_rules =
      static_cast<u8>((game.sight_rules & ~7u) | (mapping & 1) | (line_of_sight & 1) << 1 | (altitude & 1) << 2);
}

}  // namespace zq::sim::session
