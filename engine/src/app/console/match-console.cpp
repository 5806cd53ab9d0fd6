/*
 * Sets up the console of the running match and turns what its commands ask into calls on the
 * match, the renderer and the session. match_console() builds the console when it first sees a
 * match's world and hands back the same one afterwards. Commands reach the program through
 * ConsoleHost, whose user pointer is the Runtime that the callbacks cast back. ConsoleDisplays is
 * kept beside the console, so its switches outlast the console of one match.
 */
#include "app/console/match-console.h"

#include <algorithm>
#include <stdexcept>

#include "app/campaign/campaign-state.h"
#include "app/console/match-options.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/preference-host.h"
#include "app/hud/match-messages.h"
#include "app/match-setup/meteors.h"
#include "app/output/display-gamma.h"
#include "app/pacing/frame-pacing.h"
#include "app/pacing/frame-stats-panel.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/scene/match-models.h"
#include "app/services/offline-services.h"
#include "app/settings/settings-state.h"
#include "app/view/radar.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/unit-spawn.h"
#include "sim/rules/feature-runtime.h"
#include "sim/rules/scenario.h"
#include "ui/hud/resource-sharing.h"

namespace zq::app {
namespace {

using ui::console::ConsoleHost;

Runtime& of(void* user) { return *static_cast<Runtime*>(user); }

void post(void* user, const char* text, u8 colour) {
  constexpr u8 system = 10;
  post_match_message(of(user), text, colour, 0, system);
  of(user).state.status_text = text;
}

void spawn_unit(void* user, u8 player, u16 type, const FixedVec3& position) {
  sim::unit_spawn::Request request;
  request.player = player;
  request.type = type;
  request.x = position.x;
  request.y = position.y;
  request.z = position.z;
  request.finished = 1;
  of(user).match->create(request);
}

// A number shows or hides them for now. Without one they are switched, and stay so the next time.
void switch_frame_stats(ui::services::TokenLine& line) {
  // A command gets only its words, so the Runtime is found through the active console; there must
  // be one while the command runs.
  Runtime& runtime = of(ui::console::console_active()->host.user);
  // A negative number counts like none: Stats and Stats -1 both switch and save, while Stats 0
  // only hides for now.
  const i32 wanted = token_line_get_int(line, 1, -1);
  const bool shown = wanted < 0 ? !frame_clock(runtime).stats_shown : wanted != 0;
  show_frame_stats(runtime, shown);
  if (wanted < 0) save_frame_stats(runtime, shown);
}
constexpr ui::services::CommandRegistration frame_stats_command{"Stats", switch_frame_stats,
                                                                ui::console::display_group | ui::console::local_echo};

ConsoleDisplays& displays() { return console_displays(of(ui::console::console_active()->host.user)); }

void toggle_profiling(ui::services::TokenLine&) { displays().profile_bars = !displays().profile_bars; }

// Values are held to 0 to 255 and then become 1/256 units: Contour 10 gives an interval of 2560
// and, with no second word, a phase of 0.75 * 256 = 192. Contour alone gives interval 0, which
// turns the lines off.
void set_contour(ui::services::TokenLine& line) {
  const auto units = [&line](i32 word, f64 fallback) {
    constexpr f64 most = 255;  // no ground is higher
    return static_cast<u32>(std::clamp(token_line_get_double(line, word, fallback), 0.0, most) * 256);
  };
  displays().contour_interval = units(1, 0);
  displays().contour_phase = units(2, 0.75);
}

constexpr ui::services::CommandRegistration program_commands[] = {
    frame_stats_command,
    {"Contour", set_contour, ui::console::display_group | ui::console::local_echo},
    {"Profile", toggle_profiling, ui::console::developer_group}};

// In a network match the extension moves it, and tells the others.
void give(void* user, u8 player, f32 amount, bool metal) {
  Runtime& runtime = of(user);
  World& world = runtime.match->world;
  // True means that the extension has taken over the gift; moving it here as well would give it
  // twice.
  if (call_hook_or_raise(runtime.extension, &Extension::give_resources, runtime, world.local_player, player, amount,
                         metal))
    return;
  (metal ? ui::hud::transfer_metal : ui::hud::transfer_energy)(world, world.local_player, player, amount, true, {});
}

ConsoleHost console_host(Runtime& runtime) {
  ConsoleHost host;
  host.user = &runtime;
  host.options_changed = [](void* user) { take_match_options(of(user)); };
  host.post = post;
  host.drop_model_images = [](void* user) { release_model_images(of(user)); };
  host.set_model_light = [](void* user, i32 x, i32 y, i32 z) {
    present::model::ModelRenderer& renderer = match_models(of(user)).renderer;
    present::model::set_model_light(renderer, x, y, z);
    // Keeps the light in the renderer's own form, not as the three integers, so that it is still
    // known after this match.
    console_displays(of(user)).light = renderer.light;
  };
  host.apply_gamma = [](void* user, f32 factor) { set_display_gamma(of(user), factor); };
  host.reset_sight = [](void* user, bool clear_mapping) {
    of(user).match->reset_sight_buffers(clear_mapping);
    reset_sight_presentation(of(user), clear_mapping);
  };
  host.flip_sound_3d = [](void* user) {
    bool& placed = frontend_session(of(user)).placed_sounds;
    placed = !placed;
  };
  host.flip_novelty_voice = [](void* user) {
    bool& sings = frontend_session(of(user)).novelty_voice;
    sings = !sings;
    // The match's services hold their own copy of this switch, so both have to change together.
    match_services(of(user)).offline.gates.novelty_voice = sings;
  };
  host.destroy_units_of_player = [](void* user, u8 player) { of(user).match->destroy_player_units(player); };
  host.scenario_off = [](void* user) { of(user).match->disable_scenario(); };
  host.spawn_unit = spawn_unit;
  host.meteor_strike = [](void* user) { start_meteor_strike(of(user)); };
  host.burn_features = [](void* user) {
    auto& match = *of(user).match;
    sim::feature_runtime::clear_all_features(match.world, match.feature_host());
  };
  host.give = give;
  // Comes last, so that the extension gets a host whose entries are already filled in.
  call_hook_or_raise(runtime.extension, &Extension::console_host, runtime, host);
  return host;
}

bool cheats_allowed(Runtime& runtime) {
  using sim::scenario::GameKind;
  const bool network = (current_extension_state(runtime) & (network_session | network_match)) != 0;
  // The campaign is asked about first, so a campaign session counts as one even while a network
  // flag is set.
  const GameKind kind = campaign_state(runtime).session_active ? GameKind::campaign
                        : network                              ? GameKind::multiplayer
                                                               : GameKind::skirmish;
  return sim::scenario::session_cheats_allowed(kind, runtime.match->world, false);
}

}  // namespace

ui::console::Console* match_console(Runtime& runtime) {
  if (!runtime.match) return nullptr;
  ui::console::Console& console = runtime.console.make().console;
  // The world's address tells whether the console belongs to this match. Setting it up again on
  // each call would throw away its state.
  if (console.world != &runtime.match->world) {
    if (!console_init(console, runtime.match->world, console_host(runtime))) {
      throw std::runtime_error("the console's command table refused its own commands");
    }
    for (const auto& command : program_commands) {
      if (!command_table_set(console.commands, command)) {
        throw std::runtime_error("the console's command table refused the program's commands");
      }
    }
    console_apply_rules(console, runtime.match->rules_view().rules());
  }
  // Set on each call, not only at setup, because the answer depends on session state that can
  // change while the console stays.
  console.session_cheats = cheats_allowed(runtime);
  return &console;
}

// Has to run when the match ends: a new world at the old address would otherwise pass for the old
// one and keep its console. The displays stay.
void release_match_console(Runtime& runtime) {
  if (MatchConsole* kept = runtime.console.get()) kept->console = {};
}

ConsoleDisplays& console_displays(Runtime& runtime) { return runtime.console.make().displays; }

}  // namespace zq::app
