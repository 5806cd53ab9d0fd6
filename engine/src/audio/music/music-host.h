// Music host: everything that the program's music needs, from the folder of files to the player's choices.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "audio/device-patience.h"
#include "audio/music/music-session.h"
#include "audio/music/music-timers.h"
#include "audio/music/sdl-music-device.h"
#include "audio/sound-problems.h"

namespace zq::audio {

enum class MusicFiles : u8 { disc, numbered, folder };  // how a mod names them

// Texts that outlive the program.
struct MusicPreferences {
  std::function<std::optional<std::string>(const char* name)> read;
  std::function<void(const char* name, const std::string& text)> write;
  std::function<void()> flush;
};

// The player's settings, as the program has them now.
struct MusicChoices {
  i32 volume = 32;
  u16 cd_options = 1;
  u8 play_mode = 4;
};

struct MatchMusic {
  u8 local_player = 0;
  u16 units = 0;  // of the local player
  u32 tick = 0;
  bool paused = false;
};

class MusicHost {
 public:
  struct Sources {
    std::vector<std::filesystem::path> roots;  // the first whose folder "music" has tracks wins
    std::filesystem::path game_folder;         // else this one
    MusicFiles files = MusicFiles::disc;
  };
  MusicHost(const Sources& sources, const MusicChoices& choices, MusicPreferences preferences);
  ~MusicHost();
  MusicHost(const MusicHost&) = delete;
  MusicHost& operator=(const MusicHost&) = delete;

  // Kinds of tracks from "replacement-kinds.txt" beside the music, for a disc that the player has not seen yet. Throws
  // when the file makes no sense.
  void read_replacement_kinds();

  // Once a frame. `match` only while one is played; `panel_open` while the player chooses music.
  void step(const MusicChoices& choices, bool panel_open, const MatchMusic* match);
  void park_while_inactive(bool window_active);  // the music goes while another window is in front

  void main_menu();
  void begin_match(u8 local_player);
  void pause_for_end() { music_set_paused(session, true); }

  // What the panel changed, for the program to keep.
  MusicChoices choices() const;
  void save_kinds();

  // Settings that can be taken back: the kinds of tracks are kept only when they are accepted.
  void begin_settings();
  void finish_settings(bool accepted);

  Mixer mixer;
  MusicGame game;
  MusicSession session{.mixer = mixer, .game = game};

 private:
  void take_choices(const MusicChoices& choices);
  bool read_cache(const char* name, u8* bytes, u32 length) const;
  void report_device();
  void take_replacement_kinds();
  void miss_device();

  MusicPreferences preferences_;
  MusicTimers timers_;
  MusicDisc disc_;
  MusicDeviceOwner device_;
  u32 random_state_;
  bool disc_was_known_ = false;
  bool in_match_ = false;
  bool paused_ = false;  // with its match
  bool panel_open_ = false;
  bool settings_open_ = false;
  std::array<u8, track_kind_count> saved_kinds_{};
  bool parked_ = false;  // closed until the window is in front again, or a sound device is there
  DevicePatience patience_;
};

// The rows of the settings dialog.
struct MusicRows {
  bool enabled = false;
  i32 mode = 1;  // counted from 1
  i32 track = 1;
  i32 kind = 0;
};
void fill_settings_music(const MusicHost& host, MusicRows& rows);  // track and kind
void apply_settings_music(MusicHost& host, const MusicRows& old, const MusicRows& rows);
enum class MusicAction : u8 { previous = 4, play, stop, next };
void settings_music_action(MusicHost& host, MusicAction action);

// The music panel of the game's own screens. Its controls act by their names.
struct MusicPanelView {
  std::string track;  // "NO DISC" without one
  bool track_enabled = false;
  bool kind_enabled = false;
  i32 kind = 0;
};
MusicPanelView music_panel_view(MusicHost& host);
// `stage` is that of the control, `kind_stage` that of "TRACKTYPE". False for a control that is none of the panel's.
bool music_panel_clicked(MusicHost& host, std::string_view control, i32 stage, i32 kind_stage);

}  // namespace zq::audio
