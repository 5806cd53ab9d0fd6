// The program on the fixture game inside the test, steered over its real socket. Time passes only when it is told to.
#pragma once

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/menus/outcome.h"
#include "app/match/setup/match-content.h"
#include "app/outside/control/local-control.h"
#include "assets/store/asset-store.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"
#include "support/programs/control-client.h"

namespace zq::test {

// The player's commander begins at 1024, 1024 of a flat plain; the computer's far off at 3072, 3072.
inline constexpr const char* plateau_duel = R"({"map":"embar plateau","faction":"ARM","enemy_faction":"core",)"
                                            R"("opponents":1,"difficulty":0,"unit_limit":300})";

// The constructor brings up a whole runtime whose socket lies in a temporary folder, then connects
// a client that polls the runtime's end of it while waiting for a reply. Call start before
// anything that needs the match or the commander's slot. After that, orders travel over the
// socket, while match, unit and add reach straight into the simulation. Match time moves through
// tick, which submit, order and comes_true also use.
struct SteeredProgram {
  using Result = app::local_control::Result;

  explicit SteeredProgram(const app::Extension& extension = {}) {
    assets.discover("", {});
    app::Options options;
    options.game_dir = program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.user_folder = folder / "user";
    options.control_socket = folder / "game.sock";
    options.mute = options.unattended = options.local_control = options.windowless_control = true;
    options.seed = 1;
    runtime = std::make_unique<app::Runtime>(std::move(options), assets, extension, nullptr, nullptr, nullptr);
    start_local_control(*runtime);
    // Requests need this poll to be answered while the client waits. The callback keeps this
    // pointer, so the object must stay where it was built.
    client.emplace(folder / "game.sock").while_waiting = [this] { poll_local_control(*runtime); };
  }

  sim::match_runtime::Match& match() const { return *runtime->match; }
  Unit& unit(u16 slot) const { return match().world.units[slot]; }

  void start(std::string_view duel = plateau_duel) {
    const Result started = client->carry_out("session.start_skirmish", duel);
    if (started.failed()) throw std::runtime_error(started.message);
    commander = match().world.players[0].first_unit;
  }

  // Each pass adds 10 ms, which need not complete a tick, so the loop watches the tick counter
  // instead of counting passes. It ends early, without an error, once the clock no longer steps.
  void tick(u32 ticks = 1) {
    const u32 end = match_clock(*runtime).timing.tick + ticks;
    for (u32 frames = 0; match_clock(*runtime).timing.tick < end && match_clock_steps(*runtime); ++frames) {
      // The allowance is 100 frames for each tick asked for: tick(3) gives up after 301 frames, or
      // 3010 ms, without reaching its end.
      if (frames > 100 * ticks) throw std::runtime_error("the match stands still");
      advance_match_clock(*runtime, now_ms += 10);
      present_match_outcome(*runtime);
    }
  }
  // A condition that already holds costs no tick. It is evaluated once more for the answer, so it
  // should have no side effects.
  bool comes_true(const std::function<bool()>& condition, u32 most_ticks = 900) {
    for (u32 i = 0; i < most_ticks && !condition(); ++i) tick();
    return condition();
  }

  u16 type(std::string_view key) const {
    const auto& units = match_content(*runtime).units;
    return data::defs::unit_defs_type_id(units.records.data(), units.count, key);
  }
  // Takes whole map units and shifts them to 16.16 fixed point, so 1024 becomes 67108864. The
  // height is sampled from the terrain at that spot.
  u16 add(u8 player, std::string_view key, i32 x, i32 z, bool finished = true) {
    const i32 y = match().sample_terrain_height(x << 16, z << 16);
    const auto* slot = match().create({player, type(key), x << 16, y << 16, z << 16, finished});
    if (!slot) throw std::runtime_error("no room for " + std::string{key});
    return slot->index;
  }

  // As JSON text, of a unit that the player can see.
  std::string handle(u16 slot) {
    const Node list = client->ask("units.list");
    for (const Node& record : at(list, "units").items) {
      if (integer_at(record, "handle.slot") == slot) return json_at(record, "handle");
    }
    throw std::runtime_error("unit " + std::to_string(slot) + " is not listed");
  }
  Node about(std::string_view method, u16 slot) { return client->ask(method, filled(R"({"handle":%})", handle(slot))); }

  // Lets one tick run, and answers what became of the command.
  Result submit(std::string_view params) {
    // A refused command returns at once and no time passes. An admitted one yields a value by
    // which its result is fetched after the tick.
    const Result admitted = client->call("commands.submit", params);
    if (admitted.failed()) return admitted;
    tick();
    return client->result_of(admitted.value);
  }
  // Extra parameters come as bare JSON members without a leading comma, such as "a":1, since the
  // comma is added here.
  Result order(std::string_view command, u16 actor, const std::string& more = {}) {
    return submit(filled(R"({"command":"%","actors":[%]%})", command, handle(actor), more.empty() ? "" : ',' + more));
  }

  // Members are destroyed in reverse order: the client goes before the runtime it polls, the
  // runtime before its assets, and the folder last.
  TemporaryFolder folder;
  AssetStore assets{program_folder() / "Content", 10'000};
  std::unique_ptr<app::Runtime> runtime;
  std::optional<ControlClient> client;
  u16 commander = 0;
  u32 now_ms = 0;
};

}  // namespace zq::test
