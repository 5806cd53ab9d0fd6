/*
 * Builds a mod in a temporary folder, starts the program's runtime over it and plays matches by
 * the same clicks, keys and chat lines that a player would use. The constructor readies the
 * runtime but no match: `start_skirmish` must come first, since nearly everything else reaches
 * into the match or its view. It also notes where each commander stands, and `point` measures from
 * there for the rest of the match. Time passes only when a test asks for ticks. Helpers at the end
 * copy a file of the game with a few keys changed, to go into the mod's folder.
 */
#include "mods/modded-game.h"

#include "app/controls/input/dispatch.h"
#include "app/files/game-folder/mods/data-layout.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "checks/synthetic-clicks.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "ui/frontend-state/game-entry.h"

namespace zq::test {

using namespace app;

namespace {

std::filesystem::path game_folder() { return program_folder() / "Content"; }

}  // namespace

ModdedGame::ModdedGame(const std::string& rules, const Tree& files) {
  const std::filesystem::path mod = folder_ / "mod";
  // The rules follow two spaces below "hacks:", so a single rule needs no indent, while a further
  // line starts in the first column unless it brings its own.
  write_tree(
      mod, files + Tree{{"zqmod.yaml", "zqmod: 1\nid: tried\nname: Tried\nversion: \"1\"\nhacks:\n  " + rules + "\n"}});
  options_.content_roots = {mod, game_folder()};
  options_.game_dir = game_folder();
  options_.preferences_file = folder_ / "preferences.conf";
  // A fixed clock and a fixed seed let two games with the same rules run alike, which tests that
  // compare two runs count on.
  options_.mute = options_.unattended = options_.fixed_clock = true;
  options_.seed = 1;
  const FolderProfile found = resolve_folder_profile(options_.content_roots, {mod});
  // A warning fails the test as much as an error does: a misspelt rule should not pass for one
  // without effect. The failure doesn't stop the constructor.
  for (const auto& lines : {found.errors, found.warnings})
    for (const std::string& line : lines) ADD_FAILURE() << line;
  options_.mod_profile = found.profile;
  // This layout is global and stands before any asset is discovered, so that definitions are read
  // by the mod's keys from the start.
  data::defs::use_data_layout(data_layout_of(found.profile.get()));
  assets_ = std::make_unique<AssetStore>(options_.content_roots, 10'000);
  assets_->discover(discovery_plan_of(found.profile.get()), {});
  runtime_ = std::make_unique<Runtime>(options_, *assets_, Extension{}, nullptr, nullptr, nullptr);
}

ModdedGame::~ModdedGame() {
  // The runtime goes first, while the layout it was started with still holds. Then the default
  // comes back for the next game in this process.
  runtime_.reset();
  data::defs::use_data_layout({});
}

void ModdedGame::start_skirmish(const Setting& setting) {
  // A second call in the same game leaves the running match for the skirmish menu; only the first
  // has to click its way there.
  if (runtime_->match) {
    return_to_skirmish_menu(*runtime_);
  } else {
    exercise_click(*runtime_, "SINGLE");
    exercise_click(*runtime_, "Skirmish");
  }
  auto& roster = frontend_session(*runtime_).skirmish;
  // Clears every slot, so that a setting with fewer players doesn't keep computers from the match
  // before.
  for (auto& slot : roster.slots) slot.controller = controller::none;
  for (i32 i = 0; i <= setting.computers; ++i) {
    auto& slot = roster.slots[static_cast<std::size_t>(i)];
    slot.controller = i ? controller::computer : controller::human;
    // With one ally, slots 0 and 1 get group 1 and slot 2 gets none. With no allies the second
    // condition keeps the player out of a group of his own.
    slot.ally_group = i <= setting.allies && setting.allies ? 1 : ui::frontend_state::game_entry::no_alliance;
  }
  frontend_session(*runtime_).preferences.skirmish_rules.commander_death = !setting.goes_on;
  select_map(*runtime_, roster.map_name = setting.map);
  map_player_capacity(*runtime_, static_cast<u32>(setting.computers + 1));
  exercise_click(*runtime_, "Start");
  for (u8 p = 0; p <= setting.computers; ++p) starts_[p] = place_of(commander(p));
}

u16 ModdedGame::commander(u8 player) {
  for (const Unit& unit : player_units(world(), world().players[player]))
    if (unit.type_index && sim::match_runtime::side_commander(world(), unit)) return unit.index;
  return 0;
}

FixedVec3 ModdedGame::point(u8 start, i32 dx, i32 dz) {
  const i32 x = starts_[start].x + dx * 65536, z = starts_[start].z + dz * 65536;
  // Positions have 16 bits of fraction, so 100 units are 6,553,600. The height sample comes in
  // whole units and is scaled the same way.
  return {x, match().sample_terrain_height(x, z) * 65536, z};
}

u16 ModdedGame::type(const char* name) {
  for (u32 i = 1; i < world().unit_def_count; ++i)
    if (std::string_view{world().unit_defs[i].unit_name} == name) return static_cast<u16>(i);
  ADD_FAILURE() << "there is no " << name;
  return 0;
}

u16 ModdedGame::add(u8 player, const char* name, const FixedVec3& at, bool finished) {
  const auto* made = match().create({.player = player, .type = type(name), .place = at, .finished = finished});
  EXPECT_NE(made, nullptr) << name;
  return made ? made->index : u16{0};
}

void ModdedGame::tick(u32 ticks) {
  for (u32 i = 0; i < ticks; ++i) step_match_simulation(*runtime_);
}

void ModdedGame::tick_richly(u32 ticks) {
  for (u32 i = 0; i < ticks; ++i) {
    // Refills before every single tick, so spending can't add up over a long run. Only players 0
    // and 1 are served.
    for (const u8 p : {0, 1}) {
      player(p).energy = player(p).energy_storage;
      player(p).metal = player(p).metal_storage;
    }
    tick();
  }
}

u8 ModdedGame::order_of(u16 unit, FixedVec3* point) {
  sim::match_runtime::OrderRecordView order;
  // Room for one record, so only the first order of the queue is read.
  queue_records(match(), unit, false, {&order, 1});
  if (point) *point = order.point;
  return order.kind;
}

std::vector<Projectile> ModdedGame::shots_of(u16 unit, u32 ticks) {
  // The hook is a plain function pointer and its lambda can't capture, hence the static list. It
  // gathers the shots of all units as copies, and those of others are dropped after the ticks. The
  // hook must be taken off again, or later ticks would go on filling the list.
  static std::vector<Projectile> seen;
  seen.clear();
  match().listeners->event_hooks.shot_placed = [](void*, World&, Projectile& shot, sim::match_runtime::ShotSource,
                                                  const FixedVec3*, u16) { seen.push_back(shot); };
  tick(ticks);
  match().listeners->event_hooks.shot_placed = nullptr;
  std::erase_if(seen, [unit](const Projectile& shot) { return shot.source_unit.index != unit; });
  return seen;
}

MapPoint ModdedGame::on_screen(const FixedVec3& place) {
  set_camera(*runtime_, {(place.x >> 16) - 250, (place.z >> 16) - 200});
  // The camera is read back, not assumed to be where it was sent. Height lifts a point by half its
  // units: ground at 80 appears 40 pixels higher.
  const MapPoint corner = battlefield_corner(runtime_->layout), view = view_camera(*runtime_);
  return {corner.x + (place.x >> 16) - view.x, corner.y + (place.z >> 16) - (place.y >> 17) - view.y};
}

void ModdedGame::point_at(const FixedVec3& place) {
  send_check_pointer(*runtime_, SDL_EVENT_MOUSE_MOTION, on_screen(place));
}

void ModdedGame::click(const FixedVec3& place, u8 button, u8 clicks) {
  point_at(place);
  for (const u32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP})
    send_check_pointer(*runtime_, type, on_screen(place), button, clicks);
}

void ModdedGame::key(SDL_Keycode key, u16 modifiers) {
  for (const bool down : {true, false}) {
    SDL_Event event = check_key_event(*runtime_, key, down, modifiers);
    bool running = true;
    dispatch_event(*runtime_, event, running);
  }
}

void ModdedGame::press(std::string_view button) {
  for (const auto& gadget : hud_gadgets(*runtime_)) {
    const auto& common = gadget.common;
    if (common.name != button) continue;
    const MapPoint middle{common.xpos + common.width / 2, common.ypos + common.height / 2};
    // Clicks the first gadget of that name and leaves, so the failure below is reached only when
    // none matches.
    return click_check_point(*runtime_, middle);
  }
  ADD_FAILURE() << "there is no " << button;
}

void ModdedGame::say(const std::string& line) { say_in_match(*runtime_, line); }

namespace {

// Of two equal keys the first one counts.
Tree changed_block(const std::string& path, const std::string& block, const std::string& keys) {
  // A store over the game's folder alone, so the text is the game's own and not a mod's.
  AssetStore assets{game_folder(), 100};
  assets.discover("", {});
  const std::vector<u8> bytes = assets.read(path).bytes;
  std::string text{bytes.begin(), bytes.end()};
  // Finds the block's heading, then the first brace after it, and puts the keys right behind that
  // brace. The block must be spelled as it is in the file, capitals included.
  return {{path, text.insert(text.find('{', text.find("[" + block + "]")) + 1, keys)}};
}

}  // namespace

Tree changed_unit(const std::string& name, const std::string& keys) {
  return changed_block("units/" + name + ".fbi", "UNITINFO", keys);
}

Tree changed_weapon(const std::string& name, const std::string& keys) {
  return changed_block("weapons/fxweapons.tdf", name, keys);
}

Tree changed_feature(const std::string& name, const std::string& keys) {
  return changed_block("features/all worlds/fxfeatures.tdf", name, keys);
}

}  // namespace zq::test
