/*
 * Ties the music host to the runtime: it passes on preferences, the state of the match and hits
 * and kills, and brings choices made in the panel back into the preferences. The host is made when
 * music_host is first asked for it, and never when the program is muted or runs a headless check.
 * Functions that go through begun_music use a host only if there is one already. step_music has to
 * be called again and again, as it brings the host up to date and ties it to a new match.
 */
#include "app/sound/music-host.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <utility>

#include "app/core/clocks/match-time.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "audio/music/music-host.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend/options-panels.h"
#include "ui/frontend/panel.h"

namespace zq::app {

struct MusicHostState {
  audio::MusicHost host;
  MusicHostState(const audio::MusicHost::Sources& sources, const audio::MusicChoices& choices,
                 audio::MusicPreferences preferences)
      : host(sources, choices, std::move(preferences)) {}
};

namespace {

namespace preferences = ui::frontend_state::initialization;

// The flags hold other things too, so only the bits of music_mode are handed on.
audio::MusicChoices music_choices(const FrontendSession& session) {
  const auto& chosen = session.preferences;
  return {.volume = chosen.music_volume,
          .cd_options = static_cast<u16>(chosen.music_flags & preferences::music_mode),
          .play_mode = chosen.cd_mode};
}

void keep_choices(Runtime& runtime, const audio::MusicChoices& choices) {
  auto& chosen = frontend_session(runtime).preferences;
  // Replaces the bits of music_mode and keeps the rest. If the mask were 6, flags of 0x0B and
  // options of 4 would give 0x0D.
  chosen.music_flags = static_cast<u16>((chosen.music_flags & ~preferences::music_mode) |
                                        (choices.cd_options & preferences::music_mode));
  chosen.cd_mode = choices.play_mode;
  chosen.music_volume = choices.volume;
}

audio::MusicFiles music_files(const Runtime& runtime) {
  using data::mod_profile::MusicSource;
  const MusicSource source = ui_rules(runtime).audio.music;
  if (source == MusicSource::numbered_mp3) return audio::MusicFiles::numbered;
  // Any source other than these two means the disc.
  return source == MusicSource::folder_scan ? audio::MusicFiles::folder : audio::MusicFiles::disc;
}

// The functions keep a reference to the runtime, so it must outlive the host that gets them.
audio::MusicPreferences music_preferences(Runtime& runtime) {
  return {.read = [&](const char* name) { return read_preference_text(runtime, general_preferences, name); },
          .write = [&](const char* name,
                       const std::string& text) { write_preference_text(runtime, general_preferences, name, text); },
          .flush = [&] { flush_preferences(runtime); }};
}

// Never makes a host, unlike music_host, and passes a null on.
audio::MusicHost* begun_music(MusicHostState* host) { return host ? &host->host : nullptr; }

// Whose fights the player hears.
u8 listening_player(const Runtime& runtime) {
  const World& world = runtime.match->world;
  return world.viewing_player < 10 ? world.viewing_player : world.local_player;
}

void listen_to_combat(sim::match_runtime::Match& match, audio::MusicHost& host) {
  // The user pointer tells whether this host is already tied to the match, so a call at every step
  // costs little. Hooks with another user are replaced.
  if (match.listeners->statistics_hooks.user == &host) return;
  match.listeners->statistics_hooks = {
      &host,
      [](void* music, u8 attacker, u8 hit) {
        music_note_hit(static_cast<audio::MusicHost*>(music)->session, attacker, hit);
      },
      [](void* music, u8 killer) { music_note_kill(static_cast<audio::MusicHost*>(music)->session, killer); }};
}

audio::MatchMusic match_music(Runtime& runtime) {
  const u8 player = listening_player(runtime);
  // The title of the outcome also counts as a menu of the match, but the music is not paused for
  // it.
  return {.local_player = player,
          .units = runtime.match->world.players[player].units_owned,
          .tick = match_clock(runtime).timing.tick,
          .paused = match_menu_shown(runtime) && !outcome_title_shown(runtime)};
}

bool ends_quietly(const Runtime& runtime) { return ui_rules(runtime).endgame_stats.on; }

}  // namespace

// May return null, so each caller has to test for it. The options are looked at only while there
// is no host; one that exists is returned in any case.
audio::MusicHost* music_host(Runtime& runtime) {
  if (auto* host = begun_music(runtime.music.get())) return host;
  if (runtime.options.mute || runtime.options.headless_check) return nullptr;
  const auto roots = runtime.assets.loose_roots();
  const audio::MusicHost::Sources sources{
      .roots = {roots.begin(), roots.end()}, .game_folder = runtime.options.game_dir, .files = music_files(runtime)};
  audio::MusicHost& host =
      runtime.music.make(sources, music_choices(frontend_session(runtime)), music_preferences(runtime)).host;
  // A failure here is only reported. The host is already made and stays in use.
  try {
    host.read_replacement_kinds();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "music: %s\n", error.what());
  }
  return &host;
}

void music_main_menu(Runtime& runtime) {
  if (auto* host = music_host(runtime)) host->main_menu();
}

void music_begin_match(Runtime& runtime) {
  // Without a match there is nobody to listen for, and player 0 is named.
  if (auto* host = music_host(runtime)) host->begin_match(runtime.match ? listening_player(runtime) : u8{0});
}

// Pauses only when the rules turn the endgame statistics on, and makes no host just to silence it.
void music_end_game(Runtime& runtime) {
  auto* host = begun_music(runtime.music.get());
  if (host && ends_quietly(runtime)) host->pause_for_end();
}

void announce_victory(Runtime& runtime) {
  constexpr u32 pause = 300;
  if (!runtime.match || !ends_quietly(runtime)) return;
  const u32 now = match_clock(runtime).timing.tick;
  // Each call stores its tick, even a silent one, so the sound returns only after more than 300
  // ticks without a call. Told at 1000, calls at 1200 and 1450 stay silent, and one at 1800 is
  // heard.
  if (now - std::exchange(runtime.endgame.make().victory_told, now) > pause) {
    play_interface_sound(runtime, "Victory Condition");
  }
}

// Choices are read afresh each time, so a changed preference reaches the host at the next step.
// Without a match the host gets null in its place.
void step_music(Runtime& runtime) {
  auto* host = begun_music(runtime.music.get());
  if (!host) return;
  const bool panel_open = runtime.state.screen == Screen::music;
  if (!runtime.match) return host->step(music_choices(frontend_session(runtime)), panel_open, nullptr);
  // Comes before the step, as a new match has listeners that don't know the host yet.
  listen_to_combat(*runtime.match, *host);
  const audio::MatchMusic match = match_music(runtime);
  host->step(music_choices(frontend_session(runtime)), panel_open, &match);
}

void park_music_while_inactive(MusicHostState* music, bool window_active) {
  if (auto* host = begun_music(music)) host->park_while_inactive(window_active);
}

void apply_music_volume(const FrontendSession& session, MusicHostState* state) {
  auto* host = begun_music(state);
  if (!host) return;
  // The volume is set and applied at once, without waiting for the next step.
  host->game.music_volume = music_choices(session).volume;
  music_apply_volume(host->session);
}

bool music_foreign_player(Runtime& runtime) {
  const auto* host = music_host(runtime);
  // Without a host the answer is no; the questions and disc commands below do the same.
  return host && cd_foreign_player_present(host->mixer);
}

void music_close_foreign_player(Runtime& runtime) {
  if (auto* host = music_host(runtime)) cd_close_foreign_player(host->mixer);
}

bool music_no_driver(Runtime& runtime) {
  const auto* host = music_host(runtime);
  return host && mixer_no_driver(host->mixer);
}

bool music_cd_play(Runtime& runtime, i32 track) {
  auto* host = music_host(runtime);
  return host && music_command_cd_play(host->session, track);
}

bool music_cd_stop(Runtime& runtime) {
  auto* host = music_host(runtime);
  return host && music_command_cd_stop(host->session);
}

void music_mode(Runtime& runtime, i32 kind) {
  if (auto* host = music_host(runtime)) music_command_music_mode(host->session, kind);
}

bool match_tells_music_of_combat(const Runtime& runtime) {
  const auto* host = begun_music(runtime.music.get());
  // Compares with the pointer that listen_to_combat left, so it becomes true only once step_music
  // has run with this match.
  return host && runtime.match && runtime.match->listeners->statistics_hooks.user == host;
}

// --- The game's own panel ---

namespace {

// Goes from the host to the panel only, so it must run again after each change to the host.
void refresh_panel(audio::MusicHost& host, ui::frontend::Panel& panel) {
  const audio::MusicPanelView view = music_panel_view(host);
  panel_set_grayed(panel, "TRACKTYPE", !view.kind_enabled);
  panel_set_stage(panel, "TRACKTYPE", static_cast<u8>(view.kind));
  panel_set_text(panel, "TRACKNUM", view.track);
  panel_set_disabled(panel, "TRACKNUM", !view.track_enabled);
}

}  // namespace

void music_panel_entered(Runtime& runtime, ui::frontend::Panel& panel) {
  auto* host = music_host(runtime);
  if (!host) return;
  // The session has to enter first, as the view shown next is taken from the host.
  music_panel_enter(host->session);
  refresh_panel(*host, panel);
}

bool music_panel_clicked(Runtime& runtime, ui::frontend::Panel& panel) {
  auto* host = music_host(runtime);
  // Control 0 stands for no selection, and the last index is itself a valid one.
  if (!host || panel.selected == 0 || panel.selected > static_cast<u32>(panel.last)) return false;
  const auto& control = panel.controls[panel.selected];
  const std::string_view name = control_name(control);
  // A negative stage counts as the first kind.
  const i32 kind = std::max(panel_stage(panel, "TRACKTYPE"), 0);
  // This is another function of the same name, which works on the host. If it doesn't know the
  // control, nothing is changed here and the click is left to others.
  if (!music_panel_clicked(*host, name, control.stage, kind)) return false;
  const audio::MusicChoices choices = host->choices();
  // The host has already acted on the click. Its choices go into the preferences first, because
  // the controls updated next are drawn from those.
  keep_choices(runtime, choices);
  ui::frontend::options_update_cd_controls(panel, frontend_session(runtime).preferences);
  // Only restoring moves the volume from outside the slider, which then has to follow.
  if (auto* slider = name == "RESTORE" ? panel_control(panel, "MUSICVOL") : nullptr) {
    slider_set_value(slider->slider, choices.volume);
  }
  refresh_panel(*host, panel);
  panel_clear_selection(panel);
  return true;
}

// --- The rows of the settings dialog ---

void begin_settings_music(Runtime& runtime) {
  if (auto* host = music_host(runtime)) host->begin_settings();
}

void fill_settings_music(Runtime& runtime, audio::MusicRows& rows) {
  if (const auto* host = music_host(runtime)) audio::fill_settings_music(*host, rows);
}

void apply_settings_music(Runtime& runtime, const audio::MusicRows& old, const audio::MusicRows& rows) {
  // Both sets of rows are handed over, so that the host's side can tell what was changed.
  if (auto* host = music_host(runtime)) audio::apply_settings_music(*host, old, rows);
}

void settings_music_action(Runtime& runtime, audio::MusicAction action) {
  if (auto* host = music_host(runtime)) audio::settings_music_action(*host, action);
}

// Works on a host that exists, and tells it whether the changes since begin_settings_music are
// accepted.
void finish_settings_music(MusicHostState* state, bool accepted) {
  if (auto* host = begun_music(state)) host->finish_settings(accepted);
}

}  // namespace zq::app
