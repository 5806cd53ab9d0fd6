// A modded game: the small game with a mod's folder over it, started as the program starts it, without a window.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/match-camera.h"
#include "assets/store/asset-store.h"
#include "sim/match-runtime/match.h"
#include "support/folder-tree.h"
#include "support/places.h"

namespace zq::test {

class ModdedGame {
 public:
  // `rules` stands below "hacks:" in the mod's zqmod.yaml.
  explicit ModdedGame(const std::string& rules, const Tree& files = {});
  ~ModdedGame();

  // A skirmish: the player against one computer or several, on the plain of Embar unless told. Its bases lie 2,000
  // world units apart. The player may have allies among them.
  struct Setting {
    const char* map = "embar plateau";
    i32 computers = 1, allies = 0;
    bool goes_on = false;  // when a commander is lost
  };
  void start_skirmish(const Setting& setting);
  void start_skirmish() { start_skirmish({}); }

  app::Runtime& runtime() { return *runtime_; }
  sim::match_runtime::Match& match() { return *runtime_->match; }
  World& world() { return match().world; }
  WorldView& view() { return *runtime_->view; }
  Unit& unit(u16 number) { return match().state.units.at(number); }
  Player& player(u8 number) { return world().players[number]; }
  u16 commander(u8 player);  // 0 when it is gone

  // Whole world units from where a player has started.
  FixedVec3 point(u8 start, i32 dx, i32 dz);
  u16 add(u8 player, const char* type, const FixedVec3& at, bool finished = true);
  u16 add(u8 player, const char* type, i32 dx, i32 dz) { return add(player, type, point(0, dx, dz)); }

  void tick(u32 ticks = 1);
  // Both players have all the metal and energy that they can keep.
  void tick_richly(u32 ticks);
  // What the unit is doing, one of `data::mission_types::Kind`, and where.
  u8 order_of(u16 unit, FixedVec3* point = nullptr);
  u16 type(const char* name);
  std::vector<Projectile> shots_of(u16 unit, u32 ticks);  // that it fires in this time

  // The mouse on the battlefield, and the keyboard.
  void point_at(const FixedVec3& place);
  void click(const FixedVec3& place, u8 button = SDL_BUTTON_LEFT, u8 clicks = 1);
  void select(u16 unit) { click(place_of(unit)); }
  void key(SDL_Keycode key, u16 modifiers = 0);
  void press(std::string_view button);  // of the side column
  FixedVec3 place_of(u16 number) { return {unit(number).x, unit(number).y, unit(number).z}; }

  void say(const std::string& line);  // in the chat

 private:
  app::MapPoint on_screen(const FixedVec3& place);

  TemporaryFolder folder_;
  std::unique_ptr<AssetStore> assets_;
  app::Options options_;
  std::unique_ptr<app::Runtime> runtime_;
  FixedVec3 starts_[player_count];
};

// The game's file of a unit, of the weapons or of the features with other keys, for a mod's folder.
Tree changed_unit(const std::string& name, const std::string& keys);
Tree changed_weapon(const std::string& name, const std::string& keys);
Tree changed_feature(const std::string& name, const std::string& keys);

}  // namespace zq::test
