/*
 * Builds the table of callbacks through which the console acts on the running match, the
 * preferences, the sound and the files. console_host stores the runtime as the user pointer, lets
 * the fill functions enter their callbacks, and then shows the table to the extension. A callback
 * gets the runtime back from that pointer through of(), and those that reach for the match take it
 * for granted, so the table is for use while a match exists. Placing or burning a feature and
 * switching the novelty voice are functions of their own as well, which other code can call and
 * which answer what came of it.
 */
#include "app/match/console/console-host.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <fstream>

#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/core/text/text-paths.h"
#include "app/core/window/host-window.h"
#include "app/drawing/output/captures/poster.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/scene/match-models.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/console/chat-line.h"
#include "app/match/console/match-console.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/match-sight.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/unit-types.h"
#include "app/match/view/radar.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/text/game-text.h"
#include "app/sound/music-host.h"
#include "assets/store/asset-store.h"
#include "base/measures.h"
#include "platform/faults.h"
#include "platform/storage/files.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/mission-units.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/features/feature-runtime.h"
#include "ui/hud/players/resource-sharing.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;
using ui::console::ConsoleHost;
using ui::console::CrashTest;

Runtime& of(void* user) { return *static_cast<Runtime*>(user); }
Match& match_of(void* user) { return *of(user).match; }
auto& preferences_of(void* user) { return frontend_session(of(user)).preferences; }

std::filesystem::path writable(void* user, std::string_view name) {
  return game_file_path(of(user), name, ui::frontend::SavePathUse::writing);
}

// Plots lie row by row: on a map 128 cells wide, column 3 of row 2 is 2 * 128 + 3 = 259. The
// coordinates are tested while they are still signed, so a negative one gives nothing instead of a
// huge index. Nothing comes back either while the world has no plots.
std::optional<u32> plot_at(const World& world, i32 column, i32 row) {
  const bool inside = world.plots && column >= 0 && row >= 0 && column < world.width_cells && row < world.height_cells;
  return inside ? std::optional{static_cast<u32>(row * world.width_cells + column)} : std::nullopt;
}

void fill_options(ConsoleHost& host) {
  host.options_changed = [](void* user) {
    take_match_options(of(user));
    frontend_hosts(of(user)).save_preferences();
  };
  host.set_scroll_speed = [](void* user, u8 speed) { preferences_of(user).scroll_speed = speed; };
  host.set_gamma = [](void* user, i32 tenths) {
    constexpr i32 brightest = 20;  // that the settings know: the next start must show something
    // The stored value stops at 20 tenths, but the display gets the whole number for now: 35 is
    // kept as 20 and shown as 3.5. Below zero, both become 0.
    preferences_of(user).gamma = std::clamp(tenths, 0, brightest);
    set_display_gamma(of(user), static_cast<f32>(std::max(tenths, 0) * 0.1));
  };
  host.set_output_directory = [](void* user, std::string_view folder) {
    preferences_of(user).image_output_directory = folder;
    preferences_of(user).image_output_directory_changed = 1;
  };
  host.set_capture_rate = [](void* user, i32 rate) {
    preferences_of(user).movie_output_rate = rate;
    preferences_of(user).movie_output_rate_changed = 1;
  };
  host.output_directory = [](void* user) { return preferences_of(user).image_output_directory; };
}

void fill_picture_and_sound(ConsoleHost& host) {
  host.drop_model_images = [](void* user) { release_model_images(of(user)); };
  host.set_model_light = [](void* user, i32 x, i32 y, i32 z) {
    present::model::ModelRenderer& renderer = match_models(of(user)).renderer;
    present::model::set_model_light(renderer, x, y, z);
    // Read back from the renderer instead of put together from x, y and z, so that the displays
    // hold the light just as the renderer keeps it.
    console_displays(of(user)).light = renderer.light;
  };
  host.reset_sight = [](void* user, bool clear_mapping) { reset_match_sight(of(user), clear_mapping); };
  host.logo_count = [](void* user) { return frontend_hosts(of(user)).color_frame_count(); };
  host.play_track = [](void* user, i32 track) { music_cd_play(of(user), track); };
  host.stop_track = [](void* user) { music_cd_stop(of(user)); };
  host.change_music_mode = [](void* user, i32 mode) { music_mode(of(user), mode); };
  host.flip_sound_3d = [](void* user) {
    bool& placed = frontend_session(of(user)).placed_sounds;
    placed = !placed;
  };
  host.flip_novelty_voice = [](void* user) { toggle_novelty_voice(of(user)); };
}

void give(void* user, u8 from, u8 to, f32 amount, bool metal) {
  Runtime& runtime = of(user);
  // The extension is asked first. When its hook answers true the transfer below is left out, so
  // that the amount isn't moved twice.
  if (call_hook_or_raise(runtime.extension, &Extension::give_resources, runtime, from, to, amount, metal)) return;
  (metal ? ui::hud::transfer_metal : ui::hud::transfer_energy)(runtime.match->world, from, to, amount, true, {});
}

void spawn_unit(void* user, u8 player, u16 type, const FixedVec3& position) {
  Match& match = match_of(user);
  // The player's number is tested first, because it is an index into the players below. A wrong
  // number or a place off the map drops the request without a message.
  if (player >= player_count || !plot_at(match.world, plot_of(position.x), plot_of(position.z))) return;
  if (match.world.players[player].controller == controller::remote) return;  // only its own machine makes its units
  match.create({.player = player, .type = type, .place = position, .finished = 1});
}

void fill_units(ConsoleHost& host) {
  using sim::match_runtime::MissionUnitBinding;
  host.give = give;
  host.destroy_units_of_player = [](void* user, u8 player) { destroy_player_units(match_of(user), player); };
  host.kill_every_unit = [](void* user) {
    // A local with a name, so that it lives through the whole call that uses the hooks made from
    // it.
    MissionUnitBinding binding{match_of(user), {}};
    kill_all_units(binding.match.world, mission_unit_hooks(binding));
  };
  host.kill_type_units = [](void* user, u16 type) {
    MissionUnitBinding binding{match_of(user), {}};
    kill_units_of_type(binding.match.world, type, mission_unit_hooks(binding));
  };
  host.scenario_off = [](void* user) { disable_scenario(match_of(user)); };
  host.spawn_unit = spawn_unit;
  host.find_unit_type = [](void* user, std::string_view name) {
    return sim::unit_spawn::find_type_index(match_content(of(user)).type_names, name);
  };
  host.reload_type = [](void* user, u16 type) {
    const std::string problem = reload_unit_type(of(user), type);
    // An empty text means that the type was loaded, and then nothing is posted.
    if (!problem.empty()) console_post_message(of(user), problem);
  };
  host.issue_mission = [](void* user, u8 kind, i32 a, i32 b) { issue_group_mission(of(user), kind, a, b); };
}

void fill_map(ConsoleHost& host) {
  host.meteor_strike = [](void* user) { start_meteor_strike(of(user)); };
  host.set_meteors = [](void* user, bool on) {
    on ? enable_meteors(match_meteors(of(user))) : disable_meteors(match_meteors(of(user)));
  };
  host.burn_features = [](void* user) { clear_all_features(match_of(user).world, feature_host(match_of(user))); };
  host.burn_feature = [](void* user, i32 column, i32 row) { console_burn_feature(*of(user).match, column, row); };
  // The answer is dropped here: an unknown name or a cell off the map changes nothing and posts
  // nothing.
  host.put_feature = [](void* user, std::string_view name, i32 column, i32 row) {
    console_place_feature(*of(user).match, name, column, row);
  };
}

// Null for a player whom the computer doesn't play.
sim::ai::ComputerPlayer* computer_player(void* user, u8 player) {
  // The number must already be a valid index into the match's computer players. An entry that
  // isn't active counts as none, and the commands for weights and limits then do nothing.
  sim::ai::ComputerPlayer& found = sim::ai::match_computer_players(match_of(user)).players[player];
  return found.active ? &found : nullptr;
}

// When the name has no slash, find_last_of gives npos, and npos + 1 wraps round to 0, so the whole
// name is kept. From "out/ai.txt" only "ai.txt" is left, and the report lands in the user folder.
void write_computer_report(void* user, u8 player, std::string_view name) {
  // Only the name counts, whatever folders stand before it.
  const std::filesystem::path path = user_folder(of(user)) / path_from_utf8(name.substr(name.find_last_of("/\\") + 1));
  std::error_code ignored;  // whether it can be written shows at once
  std::filesystem::create_directories(path.parent_path(), ignored);
  // This mode empties an earlier report of the same name.
  std::FILE* file = platform::open_file(path, "w+b");
  if (!file) {
    return console_post_message(of(user),
                                "The report can't be written: " + typed_game_text(of(user), path_to_utf8(path)));
  }
  const data::campaign::CampaignFile* map = match_map_context(of(user));
  // Gives null when no such path is found. Otherwise the pointer is borrowed from a string that is
  // kept elsewhere, so it serves only for the call below.
  const auto campaign_file = [map](data::campaign::CampaignPath which) {
    const std::string* found = campaign_path(map, which);
    return found ? found->c_str() : nullptr;
  };
  sim::ai::write_match_computer_report(match_of(user), player, campaign_file(data::campaign::CampaignPath::terrain),
                                       campaign_file(data::campaign::CampaignPath::computer_profile), file);
  std::fclose(file);
}

void fill_computer_players(ConsoleHost& host) {
  host.set_search_credit = [](void* user, i32 n) {
    // This and the weight below go straight into the running match's search jobs, not into the
    // preferences.
    match_of(user).routes->search_jobs.jobs.budget = static_cast<u32>(n);
  };
  host.set_search_weight = [](void* user, i32 n) {
    match_of(user).routes->search_jobs.jobs.base_scale = static_cast<u32>(n);
  };
  host.reload_profiles = [](void* user) { reload_computer_profiles(of(user)); };
  host.write_computer_report = write_computer_report;
  host.apply_weight = [](void* user, u8 player, std::string_view pattern, f32 factor) {
    if (auto* played = computer_player(user, player)) {
      computer_apply_weight(sim::ai::match_computer_players(match_of(user)), *played, pattern, factor);
    }
  };
  host.apply_limit = [](void* user, u8 player, std::string_view pattern, i32 limit) {
    if (auto* played = computer_player(user, player)) {
      computer_apply_limit(sim::ai::match_computer_players(match_of(user)), *played, pattern, limit);
    }
  };
}

// Reads through the asset store, with each backslash turned into a slash first. A file that isn't
// found and a load that throws give the same empty answer, so the caller needs no handler of its
// own. The try covers the whole body, the copying of the name included.
std::optional<std::string> read_text_file(void* user, std::string_view name) try {
  std::string path{name};
  std::ranges::replace(path, '\\', '/');
  const auto bytes = of(user).assets.load_file_contents(path);
  return bytes ? std::optional{std::string{bytes->begin(), bytes->end()}} : std::nullopt;
} catch (const std::exception&) {
  return {};  // any word that is typed gets here, also one that can't be a file's name
}

void fill_files(ConsoleHost& host) {
  host.read_text_file = read_text_file;
  host.create_folder = [](void* user, std::string_view name) {
    std::error_code ignored;
    // A folder that is already there is no error for create_directories; a real failure is dropped
    // without a message.
    std::filesystem::create_directories(writable(user, name), ignored);
  };
  // The stream is a temporary: it creates the file, or empties one that exists, and closes it at
  // the end of the statement.
  host.create_empty_file = [](void* user, std::string_view name) { std::ofstream{writable(user, name)}; };
  host.save_match = [](void* user, std::string_view name) {
    // The reason for a failed save is read from the status text, so nothing may change that text
    // between the save and the print.
    if (save_command_line_game(of(user), writable(user, name))) return;
    std::fprintf(stderr, "zaqmire: %s\n", of(user).state.status_text.c_str());
  };
  host.poster = [](void* user, std::string_view folder, std::string_view prefix, const ui::console::PosterArea& area) {
    render_poster(of(user), folder, prefix, area);
  };
}

// Any test other than the three named first goes straight on to the break into the debugger.
void run_console_crash_test(void* user, CrashTest test) {
  if (test == CrashTest::heap_exhaustion) platform::exhaust_heap(nullptr);
  if (test == CrashTest::labelled_heap_exhaustion) platform::exhaust_heap("heap exhaustion test");
  if (test == CrashTest::divide_fault) platform::raise_divide_fault();
  // The debugger needs the screen and the pointer.
  SDL_Window* window = of(user).sdl.window;
  if (window && (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN)) {
    SDL_SetWindowFullscreen(window, false);
    // A window system may leave fullscreen only some time after the request, so the program waits
    // half a second before it stops.
    SDL_Delay(500);
  }
  // Must come before the break, since a program that is halted can't let go of the pointer.
  release_pointer(window);
  platform::break_into_debugger();
}

}  // namespace

ConsoleHost console_host(Runtime& runtime) {
  ConsoleHost host;
  // A bare pointer, which the callbacks cast back: the runtime must outlive the host and each copy
  // of it.
  host.user = &runtime;
  host.post = [](void* user, const char* text, u8 kind) { console_post_message(of(user), text, kind); };
  host.crash_test = run_console_crash_test;
  // The fill functions set different members, none of them set above, so their order is free.
  for (const auto fill :
       {fill_options, fill_picture_and_sound, fill_units, fill_map, fill_computer_players, fill_files}) {
    fill(host);
  }
  // Comes last, so that the extension meets a filled table and nothing here overwrites what it
  // sets.
  call_hook_or_raise(runtime.extension, &Extension::console_host, runtime, host);
  return host;
}

bool console_place_feature(Match& match, std::string_view name, i32 column, i32 row) {
  World& world = match.world;
  const auto plot = plot_at(world, column, row);
  const i16 feature = sim::map_runtime::find_feature_index({world.feature_defs, world.feature_def_count}, name);
  // An unknown name gives an index below zero. It must be turned away before the cast to u16,
  // which would make 65535 of -1.
  if (!plot || feature < 0) return false;
  place_feature(world, feature_host(match), *plot, static_cast<u16>(feature), nullptr, nullptr, no_player);
  // The plot itself is asked whether the feature stands there. The answer is therefore also true
  // when the same feature stood there before the call.
  return world.plots[*plot].feature == feature;
}

bool console_burn_feature(Match& match, i32 column, i32 row) {
  const auto plot = plot_at(match.world, column, row);
  // The plot is tested first, so a cell off the map answers false and clears nothing.
  return plot && clear_plot_feature(match.world, feature_host(match), *plot, true);
}

bool toggle_novelty_voice(Runtime& runtime) {
  bool& sings = frontend_session(runtime).novelty_voice;
  sings = !sings;
  // The session keeps the choice and the offline services have a gate of their own, so both are
  // set together; otherwise they would disagree after the first switch.
  match_services(runtime).offline.gates.novelty_voice = sings;
  return sings;
}

}  // namespace zq::app
