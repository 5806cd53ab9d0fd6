// What rules do to the view of a match and to its keys.
#include <algorithm>

#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/camera/shared-cameras.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/lost-unit-command.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/view-settings.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "audio/music/music-host.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "mods/rule-rows.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/battle-panels/shared-cameras.h"

namespace zq::test {
namespace {

using namespace app;
using namespace std::string_view_literals;
namespace kinds = data::mission_types;
using sim::gameplay_input::OrderCommand;

// As the system tells of a key that is down.
struct HeldKey {
  // Plays short scenes in a modded game and boils down what the player would notice to a string.
  // The scenes press keys, click or place units, then return either a phrase or a hash of the
  // rendered frame, and the table at the end sets them beside the rule and the expected results.
  // Where the table leaves both results empty the two hashes have to differ, so nothing but the
  // rule may change between the runs. Held keys and modifiers live in SDL and outlast a single
  // game, so the scenes that set them put them back.
  explicit HeldKey(SDL_Scancode key) : held(const_cast<bool*>(SDL_GetKeyboardState(nullptr))[key]) { held = true; }
  ~HeldKey() { held = false; }
  HeldKey(const HeldKey&) = delete;
  HeldKey& operator=(const HeldKey&) = delete;

  // Refers to SDL's own table of keys, so whoever asks SDL sees the key as down though no event
  // was sent. A copy of this object would release the key when the first of the two ends, hence no
  // copying.
  bool& held;
};

// The whole frame, so that two can be told apart.
std::string frame_of(ModdedGame& game) {
  render_match_surface(game.runtime());
  const present::world_renderer::Surface frame = match_frame_to_keep(game.runtime());
  // The pixels are hashed as one string of bytes. Equal frames give equal text, and the number has
  // no meaning beyond that comparison.
  return std::to_string(std::hash<std::string>{}({frame.pixels.begin(), frame.pixels.end()}));
}

std::string tab_key(ModdedGame& game) {
  game.start_skirmish();
  auto settings = engine_settings(game.runtime());
  settings.wheel_zoom = false;
  // The settings above are a copy, and the change counts once it is applied here.
  apply_engine_settings(game.runtime(), settings);
  game.key(SDLK_TAB);
  return megamap_shown(game.runtime()) ? "the whole battlefield" : "no other map";
}

std::string double_click_with_the_backslash(ModdedGame& game) {
  game.start_skirmish();
  {
    const HeldKey backslash{SDL_SCANCODE_BACKSLASH};
    // The 2 makes it a double click. The backslash must still be down at this moment and is
    // released at the end of the block, before the board is looked at.
    game.click(game.point(0, 100, 0), SDL_BUTTON_LEFT, 2);
  }
  const WhiteboardState* board = game.runtime().whiteboard.get();
  // There may be no whiteboard at all, which counts as nothing typed.
  return board && board->typing ? "a text begins" : "nothing";
}

std::string first_frame(ModdedGame& game) {
  game.start_skirmish();
  game.tick(30);
  return frame_of(game);
}

std::string frame_with_an_ally(ModdedGame& game) {
  game.start_skirmish({.computers = 2, .allies = 1});
  // Stands 120 to the east of the start, so that the view has another player's unit to draw.
  game.add(1, "FXCTANK", 120, 0);
  game.tick(60);
  return frame_of(game);
}

std::string frame_with_a_shared_camera(ModdedGame& game) {
  game.start_skirmish({.computers = 2, .allies = 1});
  ui::hud::ReportedCameras reports{};
  // The other entries stay zero, so player 1 is the one whose camera is reported.
  reports[1] = {2000, 2000};
  take_reported_cameras(game.runtime(), reports);
  game.tick(30);
  return frame_of(game);
}

std::string builders_by_key(ModdedGame& game) {
  game.start_skirmish();
  // Puts the three at -100, -40 and 20. Without the rule the row expects four selected, one more
  // than are added here.
  for (i32 i = 0; i < 3; ++i) game.add(0, "FXAWRIT", 60 * i - 100, 120);
  game.tick(60);
  game.key(SDLK_B, SDL_KMOD_CTRL);
  return std::to_string(selected_local_ids(game.runtime()).size()) + " selected";
}

// Brings the commander to the point where the next click places this building. Nothing is ordered
// yet, so a scene may also just point and look at the preview.
u16 place_building(ModdedGame& game, const char* name) {
  game.select(game.commander(0));
  arm_command(game.runtime(), OrderCommand::build_site);
  return command_state(game.runtime()).build_type = game.type(name);
}

std::string row_of_buildings(ModdedGame& game) {
  game.start_skirmish();
  place_building(game, "ARMWIN");
  // The key that the view looks for and the modifier that SDL reports have to agree. The modifier
  // stays down over both clicks, which mark the two ends of the row, and is cleared after them.
  view_settings(game.runtime()).autoclick_key = SDLK_LCTRL;
  SDL_SetModState(SDL_KMOD_LCTRL);
  game.click(game.point(0, -100, 100));
  game.click(game.point(0, 100, 100));
  SDL_SetModState(SDL_KMOD_NONE);
  std::vector<sim::match_runtime::OrderRecordView> orders(64);
  const u32 count = queue_records(game.match(), game.commander(0), false, orders);
  // Two clicks place two buildings one by one, so more than three orders mean that the 200 between
  // the clicks was filled as well.
  return count > 3 ? "a row" : "single buildings";
}

// Beside an ore field, which lies 200 to the east and 230 to the north of the start.
std::string drill_beside_its_field(ModdedGame& game) {
  game.start_skirmish();
  place_building(game, "ARMMEX");
  const World& world = game.world();
  const FixedVec3 start = game.point(0, 0, 0);
  // A cell is ore when it holds more metal than the cell at the start. Shifting by 20 drops 16
  // bits of fraction and divides by the 16 of a cell: a place of 1600 lies in cell 100.
  const auto ore = [&, ground = world.plots[(start.z >> 20) * world.width_cells + (start.x >> 20)].metal](
                       i32 x, i32 z) { return world.plots[z * world.width_cells + x].metal > ground; };
  // Fourteen cells are 224 to the north, a row that crosses the field. The search then goes east
  // for at most 30 cells and stops at the first ore.
  i32 x = start.x >> 20, z = (start.z >> 20) - 14;
  while (!ore(x, z) && x < (start.x >> 20) + 30) ++x;
  // Clicks in the middle of the second cell west of the ore. With x at 100 that is 1576, in cell
  // 98, so without the rule the site stays off the ore.
  game.click({(x * 16 - 24) * 65536, start.y, (z * 16 + 8) * 65536});
  FixedVec3 site;
  // The site is read back from the commander's order, which shows where the click really ended up.
  EXPECT_EQ(game.order_of(game.commander(0), &site), kinds::mobile_build);
  return ore(site.x >> 20, site.z >> 20) ? "on the ore" : "where it was clicked";
}

std::string frame_while_placing(ModdedGame& game) {
  game.start_skirmish();
  place_building(game, "ARMSOLAR");
  // Points without clicking, since the preview has to be in the frame and not a building.
  game.point_at(game.point(0, 100, 60));
  return frame_of(game);
}

std::string frame_with_a_message(ModdedGame& game) {
  game.start_skirmish();
  view_settings(game.runtime()).panel_background = 1;
  game.say("Hello");
  return frame_of(game);
}

std::string frame_of_a_veteran(ModdedGame& game) {
  game.start_skirmish();
  // The kills are written straight into the unit, which spares the scene a dozen fights.
  game.unit(game.commander(0)).kill_count = 12;
  game.select(game.commander(0));
  game.tick(5);
  return frame_of(game);
}

std::string hits_of_a_mortar(ModdedGame& game) {
  game.start_skirmish();
  const u16 mortar = game.add(0, "ARMWAR", 0, 200);
  issue_attack_ground(game.match(), mortar, game.point(0, 250, 200), false);
  // Looks before each of the 300 ticks and not just at the end, as an explosion may be long over
  // by then.
  for (int i = 0; i < 300; ++i, game.tick())
    if (game.match().scenery->effects->explosion_count) return "explosions";
  return "smoke alone";
}

std::string smoke_of_laser_hits(ModdedGame& game) {
  game.start_skirmish();
  // With a human in control who does nothing, no computer player gives orders to the works that
  // are fired at.
  game.player(1).controller = controller::human;
  game.add(0, "FXATOWR", 0, 400);
  game.add(1, "FXCLAB", 200, 400);
  game.tick_richly(150);
  const FixedVec3 works = game.point(0, 200, 400);
  return std::ranges::any_of(game.match().scenery->effects->smokes.items,
                             [&](const auto& smoke) {
                               // The shift binds tighter than the comparison, so this means less
                               // than 80 away in fixed point. Smoke elsewhere on the map does not
                               // count.
                               return std::abs(smoke.position.x - works.x) < 80 << 16 &&
                                      std::abs(smoke.position.z - works.z) < 80 << 16;
                             })
             ? "smoke"
             : "don't smoke";
}

std::string command_of_a_lost_unit(ModdedGame& game) {
  game.start_skirmish();
  const u16 tank = game.add(0, "ARMFLASH", 100, 0);
  game.tick(5);
  game.select(tank);
  game.key(SDLK_A);
  // Without a command that waits for its target, "is gone" would prove nothing later on.
  EXPECT_TRUE(command_armed(game.runtime()));
  kill_unit(game.match(), tank, sim::match_runtime::DeathKind::self_destruction);
  game.tick(30);
  // Called directly once the tank has been dead for 30 ticks, so the answer depends on this step
  // and not on when a frame would reach it.
  drop_command_of_lost_unit(game.runtime());
  return command_armed(game.runtime()) ? "waits on" : "is gone";
}

std::string control_f2(ModdedGame& game) {
  game.start_skirmish();
  game.key(SDLK_F2, SDL_KMOD_LCTRL);
  return engine_settings_dialog(game.runtime()) ? "opens settings" : "opens none";
}

std::string victory(ModdedGame& game) {
  game.start_skirmish();
  game.tick(30);
  announce_victory(game.runtime());
  const EndgameState* end = game.runtime().endgame.get();
  return end && end->victory_told ? "told" : "not told";
}

// Both runs get the changed ore, so the frames can differ through the rule alone.
Tree forgotten_ore() { return changed_feature("FXOre", "nodrawundergray=1;"); }

// Of an ore field that was seen once, and is far from everybody's sight.
std::string frame_of_forgotten_ore(ModdedGame& game) {
  game.start_skirmish();
  // Sets all the bits of each cell, so the whole map counts as seen before, while sight itself is
  // left as it was.
  std::ranges::fill(game.match().knowledge->sight_grid.mapped, 0xFFFF);
  const World& world = game.world();
  const std::span plots{world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells)};
  const i32 start = game.point(0, 0, 0).z >> 20;
  const auto ore = std::ranges::find_if(plots, [&](const MapPlot& plot) {
    // The lambda gets a reference into the array, so the difference of addresses is the cell's
    // number. On a map 100 wide, cell 5230 lies in row 52.
    const auto row = static_cast<i32>(&plot - world.plots) / world.width_cells;
    // More than 50 rows are over 800 away from the start. The bound is checked before the name,
    // because a plot's feature need not be a valid index.
    return std::abs(row - start) > 50 && plot.feature < world.feature_def_count &&
           world.feature_defs[plot.feature].name == "FXOre"sv;
  });
  EXPECT_NE(ore, plots.end());
  const auto place = static_cast<i32>(ore - plots.begin());
  // Turns the cell's number back into column and row, and the shift by 20 turns those into
  // fixed-point places. The division and the remainder come before the shifts.
  game.point_at({place % world.width_cells << 20, 0, place / world.width_cells << 20});
  return frame_of(game);
}

// The content is a mere "x", since the scene asks for the number of tracks and plays none.
Tree two_songs() { return {{"music/Morning.mp3", "x"}, {"music/Evening.mp3", "x"}}; }

std::string music_of_the_mod(ModdedGame& game) {
  game.runtime().options.mute = false;
  i32 last_track = 0;
  const audio::MusicHost* host = music_host(game.runtime());
  // The call reports through its return value whether it could count and puts the last track into
  // the variable. The zero from above remains if there is no host.
  return host && host->mixer.music.track_count(host->mixer.music.user, &last_track) && last_track == 3
             ? "the mod's two songs"
             : "the game's";
}

std::string print_screen(ModdedGame& game) {
  game.start_skirmish();
  // The text is thrown away; the call is there to have a frame drawn before the key is pressed.
  frame_of(game);
  game.key(SDLK_PRINTSCREEN);
  // The search leaves out the first letter of the map's name, so it does not matter whether that
  // is a capital.
  return game.runtime().state.status_text.find("embar plateau") != std::string::npos ? "names the map" : "does nothing";
}

std::string first_screen_size(ModdedGame& game) {
  return std::to_string(frontend_session(game.runtime()).preferences.display_height);
}

}  // namespace

// A rule may have several rows, with another value or another scene. The first text is what is
// seen without the rule, so for a value that takes something away, such as the puff of smoke, it
// names the thing that is there.
std::vector<RuleRow> view_rows() {
  return {
      {"ui.megamap", "true", "no other map", "the whole battlefield", tab_key},
      {"ui.whiteboard", "true", "nothing", "a text begins", double_click_with_the_backslash},
      {"ui.resource-panel", "true", "", "", first_frame},
      {"ui.camera-sharing", "true", "", "", frame_with_a_shared_camera},
      {"ui.allied-unit-display", "true", "", "", frame_with_an_ally},
      {"ui.selection-shortcuts", "true", "4 selected", "1 selected", builders_by_key},
      {"ui.build-tools", "true", "single buildings", "a row", row_of_buildings},
      {"ui.click-snap", "true", "where it was clicked", "on the ore", drill_beside_its_field},
      {"ui.build-preview", "true", "", "", frame_while_placing},
      {"ui.text-rendering", "true", "", "", frame_with_a_message},
      {"ui.veterancy-label", "true", "", "", frame_of_a_veteran},
      {"ui.effects-tweaks", "true", "smoke alone", "explosions", hits_of_a_mortar},
      {"ui.effects-tweaks", "{explosion-smoke-puff: false}", "smoke", "don't smoke", smoke_of_laser_hits},
      {"ui.interface-fixes", "true", "waits on", "is gone", command_of_a_lost_unit},
      {"ui.options-dialog", "true", "opens none", "opens settings", control_f2},
      {"ui.endgame-stats", "true", "not told", "told", victory},
      {"ui.map-features-ignore-los", "{feature-owner: 11}", "", "", frame_of_forgotten_ore, forgotten_ore},
      {"ui.audio", "true", "the game's", "the mod's two songs", music_of_the_mod, two_songs},
      {"ui.display-modes", "true", "does nothing", "names the map", print_screen},
      {"ui.display-modes", "true", "480", "768", first_screen_size},
  };
}

}  // namespace zq::test
