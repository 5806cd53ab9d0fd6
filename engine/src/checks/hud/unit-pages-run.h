// A run of the unit pages check: it notes what is wrong and goes on.
#pragma once

#include <set>

#include "checks/hud/hud-check.h"

namespace zq::app {

struct UnitPagesRun : HudCheck {
  using HudCheck::HudCheck;

  bool scaled = false;  // the game's pages are expected to be too tall for the window
  std::string size{};   // of the window now
  std::vector<std::string> failures{};
  u32 pages_checked = 0, clicks = 0, narrowed_sizes = 0;
  std::set<std::string> sizes_seen{}, pictures_written{};

  void record_failure(std::string text) { failures.push_back(std::move(text)); }
};

void probe_chrome(UnitPagesRun& run);               // column, bars, radar and the battlefield's edge
void walk_unit_pages(UnitPagesRun& run, u16 unit);  // forward and back, with every button on them

}  // namespace zq::app
