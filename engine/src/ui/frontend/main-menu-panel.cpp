/*
 * Prepares the main menu each time it is shown: starts sound and music, places the version text,
 * and takes back the movie buttons if there are no movies. `MainMenuChecks` outlives the panel's
 * single showing and keeps the one-time actions from running again. Host slots that are empty are
 * skipped, and a missing yes-or-no question about the version or the movies counts as yes.
 */
#include "ui/frontend/main-menu-panel.h"

namespace zq::ui::frontend {
namespace {

constexpr const char* own_version = "v3.1v1117a";
constexpr i32 main_menu_music = 4, notice_duration = 500;

void show_version(Panel& panel, const MainMenuHost& host) {
  if (host.shows_version && !host.shows_version(host.user)) return;
  Control* caption = panel_control(panel, "DebugString");
  if (!caption) return;
  const char* text = host.version_text ? host.version_text : own_version;
  caption->active = 1;
  set_control_text(*caption, text);
  panel.dirty = 1;
  // Before this, x is the middle of the text; after it, the left edge: 320 with a text of 60
  // pixels becomes 290. The panel must come with its original x, since each call moves it again.
  if (host.measure_text) caption->x = static_cast<i16>(caption->x - host.measure_text(host.user, text) / 2);
}

void tell_missing_driver(MainMenuChecks& checks, const MainMenuHost& host) {
  if (checks.driver_notice_shown || !host.no_sound_driver || !host.no_sound_driver(host.user)) return;
  // Set before the message slot is looked at, so the notice counts as given even when the host
  // can't show one.
  checks.driver_notice_shown = 1;
  if (!host.show_message) return;
  const char* text = "No sound driver is available for use.\n";
  const char* translated = host.translate ? host.translate(host.user, text) : nullptr;
  host.show_message(host.user, translated ? translated : text, notice_duration);
}

}  // namespace

void main_menu_setup(Panel& panel, MainMenuChecks& checks, const MainMenuHost& host) {
  if (host.play_sound) host.play_sound(host.user, "BGM");
  if (host.start_menu_music) host.start_menu_music(host.user, main_menu_music);
  show_version(panel, host);
  if (host.offers_movies && !host.offers_movies(host.user)) {
    panel_set_grayed(panel, "INTRO", true);
    panel_set_active(panel, "Credits", false);
  }
  if (host.reset_sparks) host.reset_sparks(host.user);
  // The question is asked at each showing until a player has been found running once.
  if (!checks.player_closed && host.foreign_player_running && host.foreign_player_running(host.user)) {
    if (host.close_foreign_player) host.close_foreign_player(host.user);
    checks.player_closed = 1;
  }
  tell_missing_driver(checks, host);
  if (!checks.first_show_done) {
    if (host.first_show) host.first_show(host.user);
    checks.first_show_done = 1;
  }
}

}  // namespace zq::ui::frontend
