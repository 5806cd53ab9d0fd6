// The stages of the navigation check. Each begins where the one before has left the program.
#pragma once

#include <filesystem>
#include <string>

#include "base/numbers.h"
#include "present/world/viewport.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

struct NavigationWalk {
  Runtime& runtime;
  std::filesystem::path reports;

  static void require(bool holds, const std::string& complaint);  // which is the whole text of the failure
  bool on(Screen screen) const;
  present::world_renderer::Surface draw() const;  // the open screen, without the pointer
  void keep_picture(const std::string& file) const;
  void select_fixture_map(const std::string& name) const;
  void start_match(const char* complaint) const;  // from the skirmish menu
};

// What the first skirmish was built from.
struct FirstSkirmish {
  i32 start_positions = 0;
  std::size_t unit_types = 0;
};

FirstSkirmish walk_through_skirmishes(const NavigationWalk&);  // from the skirmish menu, and back to it
void walk_through_campaign(const NavigationWalk&);             // from any menu to that of any mission

}  // namespace zq::app
