/*
 * Turns waiting announcements of units into sounds and reports, and moves the match camera once a
 * frame. Mouse look, panning and the followed unit act on the camera in that order, and tracking
 * comes last, so a tracked unit has the final say.
 */
#include "app/program/frame-duties.h"

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/match/hud/match-messages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/camera/mouse-look.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/sound/point-sounds.h"
#include "audio/routing-probe.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void present_unit_announcements(Runtime& runtime) {
  if (!runtime.services) return;
  for (const auto& announcement : match_services(runtime).offline.pump_announcements()) {
    const u32 tick = runtime.match ? static_cast<u32>(runtime.match->world.game_tick) : 0;
    // The probe hears of silent announcements too, with an empty name, and of those outside a
    // match with tick 0.
    audio::routing_probe::announcement(static_cast<u8>(announcement.category), tick, announcement.sound.value_or(""));
    if (announcement.sound) play_wave_file(runtime, *announcement.sound);
    if (announcement.text) post_unit_report(runtime, announcement.unit, announcement.type, *announcement.text);
  }
}

void move_match_camera(Runtime& runtime) {
  const bool in_match = runtime.state.screen == Screen::match;
  if (in_match && runtime.match) step_match_zoom(runtime);
  MatchCamera& camera = match_camera(runtime);
  if (!in_match || match_menu_shown(runtime)) {
    reset_edge_scroll(runtime);
    pointer_state(runtime).mouse = false;  // until it moves again
    // Keeps up with the clock while the camera rests, so that the time spent in a menu doesn't
    // count as scrolling time afterwards.
    camera.last_scroll = frame_clock(runtime).frame_time;
    return;
  }
  follow_mouse_look(runtime);
  pan_match_camera(runtime);
  follow_match_camera_unit(runtime);
  if (!camera.tracking) return;
  if (match_unit_present(runtime, camera.tracked_unit)) {
    center_camera_on_unit(runtime, camera.tracked_unit);
  } else {
    stop_match_tracking(runtime);
  }
}

}  // namespace zq::app
