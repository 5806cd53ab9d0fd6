// The screens of the program.
#pragma once

#include "base/numbers.h"

namespace zq::app {

enum class Screen : u16 {
  main_menu,
  single_player,
  skirmish,
  map_selection,
  loading,
  match,
  options,
  sound,
  visuals,
  speeds,
  music,
  new_campaign,
  any_mission,
  load_game,
  campaign_end,
  briefing,
  none = 0xFFFF  // for an overlay: all screens
};

}  // namespace zq::app
