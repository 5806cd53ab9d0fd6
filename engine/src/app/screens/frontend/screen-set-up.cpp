/*
 * Fills the screen registry in a fixed order: the engine's screens, those of the extension, then
 * further overlays of the engine. Only when all are accepted are the overlays attached and the
 * dialogs given their host. That host is a set of callbacks without captures which get the runtime
 * through a user pointer, so the runtime must live as long as dialogs may call them. Most of them
 * answer differently while a match is shown, because dialogs then follow the match's layout and
 * scale instead of the front end's.
 */
#include "app/screens/frontend/screen-set-up.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/builtin-screens.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/mods/running-installs.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/menu-host.h"
#include "app/sound/sounds.h"
#include "data/languages.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/display-layout/layout-mapping.h"

namespace zq::app {
namespace {

// Takes the untyped pointer because it also serves as a host callback itself, for draws_layer.
bool match_shown(void* user) { return static_cast<Runtime*>(user)->state.screen == Screen::match; }

void bind_dialogs(Runtime& runtime) {
  ui::frontend_dialogs::DialogHost host;
  host.user = &runtime;
  host.play_sound = [](void* user, const char* name) { play_interface_sound(*static_cast<Runtime*>(user), name); };
  host.translate = data::languages::installed_translation;
  host.active_palette = [](void* user, std::array<u8, 1024>& palette) {
    Runtime& runtime = *static_cast<Runtime*>(user);
    const auto& picture = frontend_view(runtime).resources.background;
    // Outside a match the palette comes from the background picture; when that has none, the
    // answer is false and the caller's palette stays untouched.
    if (!match_shown(user) && !picture.palette) return false;
    palette = match_shown(user) ? hud_look(runtime).palette : *picture.palette;
    return true;
  };
  host.panel_below = [](void* user, Rect32& panel) {
    Runtime& runtime = *static_cast<Runtime*>(user);
    const bool in_match = match_shown(user);
    const auto& layout = in_match ? hud_gadgets(runtime) : frontend_view(runtime).resources.layout;
    if (layout.empty() || end_screen_battlefield_size(runtime.endgame.get(), runtime.state))
      return false;  // a battlefield fills the frame
    // The first gadget of a layout is its root, whose rectangle is the panel; the test for an
    // empty layout above makes this access possible.
    const auto& root = layout.front().common;
    if (in_match) {
      const auto column =
          ui::display_layout::source_rect_to_canvas(runtime.layout, root.xpos, root.ypos, root.width, root.height);
      // The right and bottom edges are inclusive: a column at x 10 that is 100 wide ends at 109.
      panel = {column.x, column.y, column.x + column.width - 1, column.y + column.height - 1};
      return true;
    }
    // Here the root gives only the size; the place comes from panel_origin.
    const auto at = panel_origin(runtime);
    panel = {at.x, at.y, at.x + root.width - 1, at.y + root.height - 1};
    return true;
  };
  host.report = [](void* user, const char* problem) {
    static_cast<Runtime*>(user)->state.status_text = problem;
    std::fprintf(stderr, "%s\n", problem);
  };
  host.hud_strip_width = [](void* user) {
    const Runtime& runtime = *static_cast<Runtime*>(user);
    // Dividing by the scale turns canvas pixels into the dialog's own: a column of 192 at scale
    // 1.5 is 128 wide to the dialog.
    return match_shown(user) ? trunc_i32(runtime.layout.side_width / match_dialog_scale(runtime)) : 0;
  };
  host.room = [](void* user, Rect32& room) {
    const Runtime& runtime = *static_cast<Runtime*>(user);
    if (!match_shown(user) || !runtime.layout.placed) return false;
    const f64 scale = match_dialog_scale(runtime);
    const auto on_canvas = room_of_match_dialogs(runtime.layout);
    // Rounds inwards so that the room never reaches beyond the canvas area. With x 100, width 301
    // and scale 1.5, the left edge 66.67 becomes 67, and the right edge 267.33 becomes 267, less
    // one for the inclusive bound: 266.
    room.left = trunc_i32(std::ceil(on_canvas.x / scale));
    room.top = trunc_i32(std::ceil(on_canvas.y / scale));
    room.right = trunc_i32((on_canvas.x + on_canvas.width) / scale) - 1;
    room.bottom = trunc_i32((on_canvas.y + on_canvas.height) / scale) - 1;
    return true;
  };
  host.draws_layer = match_shown;
  host.layer_scale = [](void* user, const ui::frontend_dialogs::Dialog& dialog) {
    return match_shown(user) ? match_dialog_scale(*static_cast<Runtime*>(user), dialog) : 1.0;
  };
  ui::frontend_dialogs::dialogs_bind_host(host);
}

}  // namespace

void register_screens(Runtime& runtime) {
  ScreenRegistry& registry = runtime.screens;
  register_builtin_screens(registry);
  register_campaign_screens(registry);
  ui::frontend_dialogs::register_frontend_dialog_screens(registry);

  // A copy taken before the extension's hook runs, to tell afterwards which overlays the hook has
  // added.
  const auto own = registry.overlays;
  const auto own_end = own.begin() + registry.overlay_count;
  call_hook_or_raise(runtime.extension, &Extension::register_screens, &registry);
  registry.extension_overlays.clear();
  for (u32 i = 0; i < registry.overlay_count; ++i) {
    // Compared by value and not by position, so an extension's overlay is found wherever it stands
    // in the list.
    if (std::find(own.begin(), own_end, registry.overlays[i]) == own_end) {
      registry.extension_overlays.push_back(registry.overlays[i]);
    }
  }

  // Registered after the extension's overlays have been listed, so these are not counted among
  // them and stay when set_extension_overlays_aside takes those away.
  register_engine_settings_overlays(registry);
  register_engine_settings_match_overlay(registry);
  register_player_notices_overlay(registry);
  register_mod_install_overlay(registry);
  register_idle_steps(registry);
  // A refusal is noted in the registry and looked at once, after all registrations, so that no
  // overlay is attached to an incomplete set.
  if (registry.rejected) throw std::runtime_error(std::string("screen registration rejected: ") + registry.rejected);
  if (!screen_find(registry, Screen::map_selection)) throw std::runtime_error("built-in screens are not registered");
  const ScreenContext context = screen_context(runtime);
  // The count is read anew in each round, so an overlay appended by another's attach gets attached
  // as well.
  for (u32 i = 0; i < registry.overlay_count; ++i) {
    const OverlayDesc overlay = registry.overlays[i];
    if (overlay.attach) overlay.attach(context, overlay.user);
  }
  bind_dialogs(runtime);
}

}  // namespace zq::app
