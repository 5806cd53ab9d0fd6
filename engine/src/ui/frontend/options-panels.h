// Options panels: the game's own pages for sound, picture, speeds and music, and what their controls do.
#pragma once

#include <string_view>
#include <vector>

#include "present/world/display-modes.h"
#include "ui/frontend-state/options-snapshot.h"
#include "ui/frontend/panel.h"

namespace zq::ui::frontend {

enum class OptionsPanel : u8 { tabs, sound, visuals, video_mode, speeds, music };

// What the screen is to do after a click.
enum class OptionsAnswer : u8 {
  stay,
  open_speeds,
  open_visuals,
  open_music,
  open_sound,
  reopen,  // the page shows other values now
  leave_keeping,
  leave_discarding
};

// The program around the panels.
class OptionsHost {
 public:
  virtual ~OptionsHost() = default;
  virtual void play_sound(std::string_view name) = 0;
  virtual void play_wave(std::string_view file) = 0;
  virtual void apply() = 0;  // brightness and volumes
  virtual void sound_off() = 0;
  virtual void set_game_speed(i32) {}  // of a match
  virtual void restore_sound_defaults() = 0;
  virtual std::vector<present::world_renderer::DisplayMode> list_display_modes() = 0;
};

// For as long as the pages are open.
struct OptionsContext {
  frontend_state::initialization::Preferences& preferences;
  const frontend_state::State& state;
  frontend_state::initialization::PreferencesHost& store;
  OptionsHost& host;
  i32 minimum_mode_height = 0;
  frontend_state::initialization::OptionsEntrySnapshot entry_snapshot{};  // what undoing goes back to
  std::vector<present::world_renderer::DisplayMode> modes{};              // of the visuals page

  bool in_match = false;           // the pages are shown in a frame over its battlefield
  bool music_grayed = false;       // there is none to set
  bool game_speed_locked = false;  // for one who only watches
};

std::string_view options_panel_file(OptionsPanel page, bool in_match = false);
std::string_view options_panel_background(OptionsPanel page);

// Sets up a page that was just loaded.
void options_enter(OptionsPanel page, Panel& panel, OptionsContext& context);
// Which of the music page's controls can be used, and how the music plays. Also after each click on that page.
void options_update_cd_controls(Panel& panel, const frontend_state::initialization::Preferences& preferences);
// The panel says what was clicked. Sliders tell their own changes through `Control::on_change`.
OptionsAnswer options_click(OptionsPanel page, Panel& panel, OptionsContext& context);

}  // namespace zq::ui::frontend
