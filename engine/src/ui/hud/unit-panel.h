// Unit panel: what the bottom bar tells of a unit, as far as the watching player may know it.
#pragma once

#include <optional>
#include <string>

#include "sim/match-runtime/legacy-records.h"
#include "ui/hud/unit-texts.h"

namespace zq::ui::hud {

struct UnitPanelOrder {
  u8 kind = 0;  // 0: none
  UnitRef target{};
  i32 stockpile_percent = 0;  // of the weapon that is being made
};

struct UnitPanelHost {
  void* user = nullptr;
  bool (*visible)(void* user, const Unit& unit) = nullptr;  // to the watching player
  UnitPanelOrder (*order)(void* user, const Unit& unit) = nullptr;
  std::optional<u32> (*veterancy_level)(void* user, const Unit& unit) = nullptr;  // null: veterans have no levels
  Translate translate = nullptr;
  const char *nanolathing = nullptr, *paralyzed = nullptr;  // a mod's words for them, or null
  bool shows_allies = false;                                // all that is known of one's own units
  bool replay = false, network = false;
  bool all_details = false;  // of strangers too
};

struct UnitPanelSnapshot {
  const Unit* unit = nullptr;  // null: there is nothing to tell
  std::string name;
  bool unidentified = false;  // only that something is there
  bool is_player_name = false;
  bool shows_damage = false;
  bool details = false;  // rates, kills and orders
  std::string kills, order;
  const Unit* target = nullptr;  // of the order
  bool target_shows_damage = false;
  i32 stockpile_percent = 0;  // above 0: shown in place of the target
};

bool panel_shows_damage(const World& world, const Unit& unit);
UnitPanelSnapshot unit_panel_snapshot(const World& world, u16 unit, const UnitPanelHost& host);

}  // namespace zq::ui::hud
