// The three passes of the ground view check through one battle, and what is noted in them.
#pragma once

#include <vector>

#include "checks/ground-view/frame-evaluation.h"

namespace zq::app::ground_view {

inline constexpr u32 battle_ticks = 480;

enum Pass : u8 { undrawn_pass, map_pass, ground_pass };

// After a tick.
struct Observation {
  BattleState state;
  u64 projectiles = 0, losses = 0, explosions = 0, debris = 0, fragments = 0;
  u64 drawn_debris = 0, drawn_fragments = 0;
  // Of the fragments that only the picture has; the last two count from the start of the match.
  u64 presentation_fragments = 0, drawn_presentation_fragments = 0;
  u64 presentation_shatter_events = 0, presentation_fragment_spawns = 0;
};

struct Proof {
  PanelExport panel;
  Evidence evidence;
  std::array<std::vector<Observation>, 3> passes{};
  u32 first_capture_tick = 0, first_loss_tick = 0, last_capture_tick = 0;  // known from the undrawn pass
  ObserverEntry entry{};
  FrameEvaluation frames{};
};

void play_pass(Runtime&, Proof& proof, Pass pass);

}  // namespace zq::app::ground_view
