/*
 * Holds the state of a launch from outside and links it to the front end. The program binds its
 * callbacks, apply_launch marks the launch block as in force, and the front end then works through
 * launch_link. Callbacks that are not set are skipped.
 */
#include "app/outside/network/starting/launch.h"

#include "app/outside/network/starting/netgame-options.h"

namespace zq::app {
namespace {

struct Launch {
  LaunchBinding binding;
  bool applied = false;
};

Launch& launch() {
  // Made at the first call, so it can be used however early that comes.
  static Launch state;
  return state;
}

}  // namespace

LauncherHooks& extension_hooks() {
  static LauncherHooks hooks;
  return hooks;
}

void bind_launch(LaunchBinding binding) { launch().binding = std::move(binding); }

void apply_launch() { launch().applied = netgame_context().frontend.launch_applied = true; }

// The callback is asked on every call, so a launch stops being active as soon as the host's wait
// has begun, though applied stays true.
bool launch_active() {
  const auto& began = launch().binding.host_wait_began;
  return launch().applied && !(began && began());
}

bool launch_tournament() { return launch_active() && netgame_context().switches.block.tournament; }

bool post_battle_line(const std::string& text) {
  const auto& post = launch().binding.post_battle_line;
  return post && post(text);
}

// Not called by the engine.
void request_setup() { enable_netsetup(netgame_context().switches); }

// The link points at the live launch block, so later changes to the switches show through it. The
// hooks are looked up at each call and may be set after the link is made.
ui::frontend_multiplayer::LaunchLink launch_link() {
  return {&netgame_context().switches.block, launch_active,
          [](const char* why) {
            if (extension_hooks().join_failed) extension_hooks().join_failed(why);
          },
          [](i32 mode) { netgame_context().frontend.pending_app_mode = mode; },
          [](bool with_reason) {
            if (launch().binding.leave) launch().binding.leave(with_reason);
          }};
}

}  // namespace zq::app
