// Snapshots: where the session and the program stand, as a client of the control channel is told.
#include <SDL3/SDL.h>

#include "app/core/clocks/match-time.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/match/console/match-console.h"
#include "app/match/menus/outcome.h"
#include "app/match/view/game-speed.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/parameters.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/last-session.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/measures.h"
#include "base/text-paths.h"
#include "control/adapter/queries.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/economy/match-economy.h"
#include "ui/console/console.h"
#include "view/speed.h"

namespace zq::app {
namespace {

using namespace local_control;

// The figures are those of the player passed in. The settlement ticks let a client work out when
// the stores will next change by a settlement.
Node resources(const Player& player) {
  return object({{"metal", millionths(player.metal)},
                 {"energy", millionths(player.energy)},
                 {"metal_storage", millionths(player.metal_storage)},
                 {"energy_storage", millionths(player.energy_storage)},
                 {"metal_produced", millionths(player.metal_produced)},
                 {"energy_produced", millionths(player.energy_produced)},
                 {"metal_requested", millionths(player.metal_requested)},
                 {"energy_requested", millionths(player.energy_requested)},
                 {"settlement_period_ticks", integer(sim::match_runtime::settlement_ticks)},
                 {"next_settlement_tick", integer(static_cast<u32>(player.next_settlement_tick))}});
}

// The size is given in world units and in cells; cell_world_units lets a client convert between
// the two.
Node bounds(const World& world) {
  return object({{"width", integer(world.map_width)},
                 {"height", integer(world.map_height)},
                 {"width_cells", integer(world.width_cells)},
                 {"height_cells", integer(world.height_cells)},
                 {"cell_world_units", integer(plot_size)}});
}

// Needs a loaded match, since it reads the world and the console's session without a test. The
// speed limits are the same ones that session.speed checks against, so a client can pick a valid
// speed from them.
Node rules(Runtime& runtime) {
  const sim::speed::Range speeds = game_speed_range(runtime);
  return object({{"minimum_speed", integer(speeds.min)},
                 {"maximum_speed", integer(speeds.max)},
                 {"sim_run_flags", integer(saved_match_timing(runtime).flags)},
                 {"session_flags", integer(runtime.match->world.tick_flags)},
                 {"cheats_allowed", boolean(match_console(runtime)->session_cheats)}});
}

// Keys that are there already keep their places.
void put_match(Runtime& runtime, Node& session) {
  // Needs a loaded match. It overwrites the values that local_control_session has set for the case
  // without one.
  const World& world = runtime.match->world;
  // Resources and population are the local player's, even while another player is being viewed.
  // viewpoint_player below tells a client of that case, in which observations are refused.
  const Player& player = world.players[world.local_player];
  const bool finished = outcome_title_shown(runtime);
  put(session, "kind", string(campaign_state(runtime).session_active ? "campaign" : "skirmish"));
  put(session, "status", string(finished ? "finished" : "running"));
  put(session, "local_player", integer(world.local_player));
  put(session, "map", string(as_utf8(selected_map(runtime).name)));
  // Until the match is finished, the outcome keeps the value "ongoing" from local_control_session.
  if (finished) put(session, "outcome", string(local_control_outcome_name(runtime.endgame.get()->outcome)));
  put(session, "resources", resources(player));
  put(session, "population",
      object({{"count", integer(player.units_owned)}, {"cap", integer(world.units_per_player)}}));
  // Goes by whether the pause title is shown, whereas the answer to session.load goes by the
  // clock's own flag.
  put(session, "paused", boolean(pause_title_shown(runtime)));
  put(session, "viewpoint_player", integer(world.viewing_player));
  // The speed asked for and the speed in effect are separate fields of the world, so both are
  // told.
  put(session, "requested_speed", integer(world.speed_setting));
  put(session, "current_speed", integer(world.game_speed));
  put(session, "bounds", bounds(world));
  put(session, "rules", rules(runtime));
}

Node presentation(Runtime& runtime) {
  // Without a renderer the size stays 0 by 0, as in a windowless session that has none.
  int width = 0, height = 0;
  if (runtime.sdl.renderer) SDL_GetRenderOutputSize(runtime.sdl.renderer, &width, &height);
  // Window and renderer are told as present or not, apart from the windowless option, so a client
  // sees what was really created and not just what was asked for.
  return object({{"windowless", boolean(runtime.options.windowless_control)},
                 {"window_present", boolean(runtime.sdl.window)},
                 {"renderer_present", boolean(runtime.sdl.renderer)},
                 {"width", integer(width)},
                 {"height", integer(height)},
                 {"native", native_presentation_state(runtime)},
                 {"video_initialized", boolean(SDL_WasInit(SDL_INIT_VIDEO))},
                 {"audio_initialized", boolean(SDL_WasInit(SDL_INIT_AUDIO))}});
}

}  // namespace

// A match that hasn't begun its first tick can give 0 as well, so a client should look at the
// session's kind or status to tell whether there is a match.
u32 local_control_tick(Runtime& runtime) { return runtime.match ? match_clock(runtime).timing.tick : 0; }

// The keys are the same with and without a match up to "paused"; a loaded match fills them in and
// adds further ones such as bounds and rules. A client can therefore read the common keys without
// first testing for a match.
Node local_control_session(Runtime& runtime) {
  // Unlike local_control_hello, this doesn't create the state when there is none; the epoch is
  // then 0.
  const LocalControlState* control = runtime.local_control.get();
  Node session = object({{"epoch", integer(control ? static_cast<i64>(control->epoch) : 0)},
                         {"tick", integer(local_control_tick(runtime))},
                         {"kind", string("none")},
                         {"status", string("none")},
                         {"local_player", null()},
                         {"map", null()},
                         {"difficulty", integer(frontend_session(runtime).preferences.difficulty)},
                         {"outcome", string("ongoing")},
                         {"last_session", local_control_last_session(runtime.endgame.get())},
                         {"windowless", boolean(runtime.options.windowless_control)},
                         {"resources", null()},
                         {"population", null()},
                         {"paused", boolean(false)}});
  // Comes after the defaults, because put_match replaces them in place.
  if (runtime.match) put_match(runtime, session);
  return session;
}

// The first thing for a client to ask: it needs no epoch and no match, and its state holds the
// epoch that later requests must carry.
Node local_control_hello(Runtime& runtime) {
  // pending_commands is the sum of both lanes, but each has its own limit. A client that sends
  // only gameplay orders gets queue_full before it reaches the sum.
  return object({{"protocol", integer(protocol_version)},
                 {"session", string(runtime.match ? "active" : "none")},
                 {"socket", string(base::path_to_utf8(runtime.local_control.make().server.info().socket_path))},
                 {"state", local_control_session(runtime)},
                 {"presentation", presentation(runtime)},
                 {"workbench", boolean(runtime.options.workbench)},
                 {"limits", object({{"pending_commands", integer(max_gameplay_commands + max_lifecycle_commands)},
                                    {"actors", integer(max_actors)},
                                    {"units_per_page", integer(max_page_entries)},
                                    {"terrain_cells", integer(max_terrain_cells)}})}});
}

}  // namespace zq::app
