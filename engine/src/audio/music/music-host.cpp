/*
 * Brings the program's music up and keeps it going. The constructor chooses a folder of tracks,
 * connects device, timers and random numbers to the mixer, and starts the session. From then on
 * `step` passes the player's choices and the state of the match to the session once a frame, and
 * `park_while_inactive` closes and reopens the device. The settings dialog and the music panel act
 * on the same session and game, so what they change shows up in `choices`.
 */
#include "audio/music/music-host.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "base/game-loop.h"
#include "base/hex-text.h"
#include "platform/processes/threads.h"

namespace zq::audio {
namespace {

namespace fs = std::filesystem;

// Its presence also decides how the folder is read, see `scan`.
constexpr char replacement_file[] = "replacement-kinds.txt";

MusicDisc scan(const fs::path& root, MusicFiles files) {
  const fs::path folder = music_disc_directory(root);
  std::error_code error;
  // The pairs in the replacement file name disc tracks, so a folder that has one is read by track
  // number, however the mod names its files. With the error code a missing folder counts as "no
  // such file" and does not throw.
  if (files == MusicFiles::disc || fs::is_regular_file(folder / replacement_file, error))
    return music_disc_scan(folder);
  return files == MusicFiles::numbered ? music_disc_scan_numbered(folder) : music_disc_scan_folder(folder);
}

// The roots are tried in order. The game folder is the last resort and its result is returned even
// when it has no tracks, so `last_track` may be 0 afterwards.
MusicDisc choose_disc(const MusicHost::Sources& sources) {
  for (const fs::path& root : sources.roots) {
    if (MusicDisc disc = scan(root, sources.files); disc.last_track > 1) return disc;
  }
  return scan(sources.game_folder, sources.files);
}

// The value of one hex digit in either case, or nothing for other characters: 'b' gives 98 - 97 +
// 10 = 11.
std::optional<u8> hex_value(char digit) {
  if (digit >= '0' && digit <= '9') return static_cast<u8>(digit - '0');
  if (digit >= 'a' && digit <= 'f') return static_cast<u8>(digit - 'a' + 10);
  if (digit >= 'A' && digit <= 'F') return static_cast<u8>(digit - 'A' + 10);
  return std::nullopt;
}

// Reading a disc closes and opens the music device. Meanwhile the sound output, which is slow to open, stays as it is.
struct OutputHold {
  OutputHold() {
    std::string error;  // which the music device will tell
    held = sound_output().start(error);
  }
  ~OutputHold() {
    // Only a start that succeeded is paired with a stop. A copy would stop twice, which is why
    // there is none.
    if (held) sound_output().stop();
  }
  OutputHold(const OutputHold&) = delete;
  bool held;
};

}  // namespace

MusicHost::MusicHost(const Sources& sources, const MusicChoices& choices, MusicPreferences preferences)
    : preferences_(std::move(preferences)), disc_(choose_disc(sources)), random_state_(platform::tick_ms()) {
  timers_.tick();
  if (disc_.last_track < 2) {
    std::fprintf(stderr, "music: no tracks in %s; CD music is silent\n", disc_.folder.string().c_str());
  }
  device_ = sdl_music_device_create(disc_);
  // The mixer gets a plain pointer to the device, which `device_` owns.
  mixer.music = sdl_music_device(device_.get());
  mixer.timers = timers_.table();
  mixer.random.user = &random_state_;
  // A linear congruential generator whose state wraps at 32 bits. It answers bits 16 to 30, so 0
  // to 32767: a seed of 1 becomes 2745024 and gives 41.
  mixer.random.next = [](void* state) {
    u32& seed = *static_cast<u32*>(state);
    seed = seed * 214'013 + 2'531'011;
    return static_cast<i32>(seed >> 16 & 0x7fff);
  };
  mixer_init(mixer);

  session.settings.user = this;
  // `length` is the exact size that the caller expects; a stored text of another size counts as
  // missing.
  session.settings.read = [](void* host, const char* name, u8* bytes, u32* length) {
    return static_cast<MusicHost*>(host)->read_cache(name, bytes, *length);
  };
  session.settings.write = [](void* user, const char* name, const u8* bytes, u32 length) {
    const auto& host = *static_cast<MusicHost*>(user);
    host.preferences_.write(name, base::hex_text({bytes, length}));
    // While the settings dialog is open, writes are not flushed; `finish_settings` clears the flag
    // before it saves.
    if (!host.settings_open_) host.preferences_.flush();
  };
  // These have to be in `game` before the session starts, because the start reads the switch, the
  // play mode and the volume from there.
  game.music_volume = choices.volume;
  game.cd_options = choices.cd_options;
  game.play_mode = choices.play_mode;
  const OutputHold hold;
  // Loaded into a copy of its own and asked before the session starts, since the start hands the
  // session's cache to the handling of a new disc. Afterwards it might not tell what the player
  // had stored.
  DiscCache stored;
  cd_load_disc_cache(stored, session.settings);
  disc_was_known_ = cd_has_disc_cache(stored, disc_.disc_id);
  if (!music_session_start(session)) miss_device();
}

// The mixer reaches the device through a pointer, and members are destroyed after this body, so
// the device is still there for both calls.
MusicHost::~MusicHost() {
  mixer_restore_volumes(mixer);
  cd_close(mixer);
}

// The program goes on without music. With tracks to play the host counts as parked, so
// `park_while_inactive` tries again once the patience is over; without tracks there is nothing to
// retry for.
void MusicHost::miss_device() {
  report_device();
  parked_ = disc_.last_track >= 2;
  patience_.failed(platform::tick_ms());
}

void MusicHost::report_device() {
  tell_sound_problem("music device unavailable", sdl_music_device_error(device_.get()));
}

// The reverse of the hex text that the session's settings write: two digits for each byte, high
// half first, so "1f" gives 1 * 16 + 15 = 31. On a bad digit it answers false, but the bytes
// before it are already overwritten.
bool MusicHost::read_cache(const char* name, u8* bytes, u32 length) const {
  const auto text = preferences_.read(name);
  if (!text || text->size() != std::size_t{length} * 2) return false;
  for (u32 i = 0; i < length; ++i) {
    const auto high = hex_value((*text)[2 * i]), low = hex_value((*text)[2 * i + 1]);
    if (!high || !low) return false;
    bytes[i] = static_cast<u8>(*high << 4 | *low);
  }
  return true;
}

// Of a disc that had no device until now.
void MusicHost::take_replacement_kinds() {
  try {
    read_replacement_kinds();
  } catch (const std::runtime_error&) {  // it was told at the start
  }
}

// Pairs of a disc track and its kind. What the player chose for a known disc wins over them.
void MusicHost::read_replacement_kinds() {
  // A folder without the file is fine: nothing changes.
  std::ifstream file{disc_.folder / replacement_file};
  if (!file) return;
  for (i32 track = 0, kind = 0; file >> track;) {
    // A track without a readable kind fails here too. Pairs are applied as they are read, so those
    // before a bad one stay in force when this throws.
    const bool sound = file >> kind && track >= 2 && track <= disc_.last_track && kind >= 0 && kind <= 3;
    if (!sound) throw std::runtime_error("invalid replacement music binding");
    // The mixer counts tracks from its own first one: with an offset of 1, disc track 5 is its
    // track 4. For a known disc the pairs are checked but not applied.
    if (!disc_was_known_) cd_set_track_type(mixer, track - mixer.cd.first_track_offset, kind);
  }
  // The loop ends at the first thing that is no number. That is right only at the end of the file;
  // any other text there is an error.
  if (!file.eof()) throw std::runtime_error("invalid replacement music binding");
}

// Acts only on what differs from `game`, so it can run each frame without setting the mixer anew.
void MusicHost::take_choices(const MusicChoices& choices) {
  if (game.music_volume != choices.volume) {
    game.music_volume = choices.volume;
    music_apply_volume(session);
  }
  if (game.cd_options != choices.cd_options) {
    const bool was_on = game.cd_music_on();
    game.cd_options = choices.cd_options;
    cd_set_enabled(mixer, game.cd_music_on());
    // Other bits of the options can change as well, so music is started only when the CD bit goes
    // from off to on.
    if (!was_on && game.cd_music_on()) cd_advance(mixer);
  }
  if (game.play_mode != choices.play_mode) {
    game.play_mode = choices.play_mode;
    cd_set_play_mode(mixer, static_cast<PlayMode>(game.play_mode));
  }
}

void MusicHost::step(const MusicChoices& choices, bool panel_open, const MatchMusic* match) {
  timers_.tick();
  std::string no_device;  // which whoever opens a stream tells
  if (mixer.cd.open) sound_output().keep_device(no_device);
  // The device reports the end of its playing once. Passing it on lets the mixer decide what comes
  // next.
  if (sdl_music_device_poll_complete(device_.get())) cd_on_play_complete(mixer, true);
  const std::string problem = sdl_music_device_take_track_problem(device_.get());
  if (!problem.empty()) tell_sound_problem("music", problem);
  take_choices(choices);
  // The settings dialog counts as an open panel. Leaving is done once, in the first frame in which
  // neither is open.
  panel_open = panel_open || settings_open_;
  if (!panel_open && panel_open_) music_panel_leave(session);
  panel_open_ = panel_open;

  if (!in_match_ || !match) return;
  // Compared with the last known state, so the device is paused or resumed only when the match
  // changes.
  if (match->paused != paused_) {
    paused_ = match->paused;
    music_set_paused(session, paused_);
  }
  // No ticks reach the mood during a pause, so quiet periods do not add up.
  if (match->paused) return;
  game.local_player = match->local_player;
  if (game.local_player < game.unit_counts.size()) game.unit_counts[game.local_player] = match->units;
  music_session_tick(session, match->tick);
}

// Closes the device when the window loses the front and opens it again when it is back. The second
// branch also serves a device that was missing at the start, as `miss_device` leaves the host
// parked.
void MusicHost::park_while_inactive(bool window_active) {
  if (!window_active && mixer.cd.open) {
    save_kinds();
    cd_close(mixer);
    parked_ = true;
  } else if (window_active && parked_ && !mixer.cd.open && patience_.over(platform::tick_ms())) {
    const OutputHold hold;
    // Without a sound output there is no point in opening the music device; the next try waits.
    if (!hold.held) return patience_.failed(platform::tick_ms());
    // As they are wanted by now: a match between machines begins, fights and ends behind other windows, too.
    const i32 parked_kind = cd_music_kind(mixer), playlist_track = cd_playlist_track(mixer);
    const bool found = cd_open(mixer);
    // Switch, mode, playlist track and kind are put back even when the opening failed, so the
    // mixer keeps the state that the next try reads from it.
    cd_set_enabled(mixer, game.cd_music_on());
    cd_set_play_mode(mixer, static_cast<PlayMode>(game.play_mode));
    cd_select_playlist_track(mixer, playlist_track);
    mixer.cd.music_kind = parked_kind;  // nothing has to fade out
    if (!found) return miss_device();
    patience_.found();
    // Asked before the callback is set, as the callback works on this same cache.
    const bool met = cd_has_disc_cache(session.cache, disc_.disc_id);
    cd_set_disc_change_callback(mixer, music_on_disc_change, &session);
    if (!met) take_replacement_kinds();
    parked_ = false;
    paused_ = false;  // it plays from the start of a track; in a paused match the next step pauses it
  }
}

// Can be called again while already in the menu: the match is ended and its kinds saved only the
// first time.
void MusicHost::main_menu() {
  if (in_match_) {
    music_session_end_match(session);
    save_kinds();
    in_match_ = false;
  }
  music_session_main_menu(session);
}

void MusicHost::begin_match(u8 local_player) {
  game.local_player = local_player;
  music_session_begin_match(session);
  in_match_ = true;
  // The session starts unpaused. If the match is paused already, the first `step` sees the
  // difference and pauses the music.
  paused_ = false;
}

// The program has to take these over before its next `step`. Otherwise `take_choices` finds a
// difference and sets the old values back.
MusicChoices MusicHost::choices() const { return {game.music_volume, game.cd_options, game.play_mode}; }

void MusicHost::save_kinds() { cd_save_disc_cache(session.cache, mixer, session.settings); }

void MusicHost::begin_settings() {
  settings_open_ = true;
  // Kept for `finish_settings`, which puts them back when the dialog is refused.
  saved_kinds_ = mixer.cd.track_kinds;
  music_panel_enter(session);
}

void MusicHost::finish_settings(bool accepted) {
  // Without a matching `begin_settings` the saved kinds mean nothing and must not be put back.
  if (!settings_open_) return;
  settings_open_ = false;
  if (!accepted) mixer.cd.track_kinds = saved_kinds_;
  save_kinds();  // behind another window they were stored as they stood then
}

void fill_settings_music(const MusicHost& host, MusicRows& rows) {
  // The dialog counts tracks from 1, so a panel without a track (0) shows 1.
  rows.track = std::max(host.session.panel_track, 1);
  rows.kind = cd_track_type(host.mixer, host.session.panel_track);
}

// A new track brings its own kind.
void apply_settings_music(MusicHost& host, const MusicRows& old, const MusicRows& rows) {
  // Only rows that changed act. The mode goes before the track because setting it enters the panel
  // again, which may show another track; the player's own choice of a track then has the last
  // word. Row 4 is passed as mode 3 and stored as play mode 4.
  if (rows.enabled != old.enabled) music_panel_set_enabled(host.session, rows.enabled);
  if (rows.mode != old.mode) music_panel_set_mode(host.session, rows.mode - 1, rows.kind);
  if (rows.track != old.track) {
    music_panel_select_track(host.session, rows.track);
  } else if (rows.kind != old.kind) {
    music_panel_set_track_type(host.session, rows.kind);
  }
}

void settings_music_action(MusicHost& host, MusicAction action) {
  if (!host.game.cd_music_on()) return;
  switch (action) {
    case MusicAction::previous:
    case MusicAction::next:
      return music_panel_step(host.session, action == MusicAction::next);
    case MusicAction::play:
      return music_panel_play(host.session);
    case MusicAction::stop:
      return music_panel_stop(host.session);
  }
}

MusicPanelView music_panel_view(MusicHost& host) {
  const MusicSession& session = host.session;
  const bool on = session.game.cd_music_on();
  const i32 track = session.panel_track;
  // Building the view also brings the mixer in line: when one track repeats, it is the one shown
  // here.
  music_panel_sync_playlist(host.session);
  return {.track = track == 0 ? "NO DISC" : std::to_string(track),
          .track_enabled = on,
          .kind_enabled = on && static_cast<PlayMode>(session.game.play_mode) == PlayMode::by_kind,
          .kind = cd_track_type(session.mixer, track)};
}

bool music_panel_clicked(MusicHost& host, std::string_view control, i32 stage, i32 kind_stage) {
  MusicSession& session = host.session;
  if (control == "TRACKMODE") {
    music_panel_set_mode(session, stage, kind_stage);
  } else if (control == "TRACKTYPE") {
    music_panel_set_track_type(session, stage);
    // Kinds are no part of `MusicChoices`, so they are stored at once. The other changes reach the
    // program through `choices`.
    host.save_kinds();
  } else if (control == "RESTORE") {
    music_panel_restore(session);
  } else if (control == "NOTRAK") {
    music_panel_set_enabled(session, stage != 0);
  } else if (control == "CDPLAY") {
    music_panel_play(session);
  } else if (control == "CDSTOP") {
    music_panel_stop(session);
  } else if (control == "CDNEXT") {
    music_panel_step(session, true);
  } else if (control == "CDPREV") {
    music_panel_step(session, false);
  } else {
    return false;
  }
  return true;
}

}  // namespace zq::audio
