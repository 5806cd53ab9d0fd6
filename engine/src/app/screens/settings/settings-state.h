// The engine's settings while the program runs, and all that serves their dialog.
#pragma once

#include <optional>
#include <string>

#include "app/core/window/window-icon.h"
#include "app/screens/settings/profile-layers.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/engine-settings/drawing/dialog-fonts.h"

union SDL_Event;

namespace zq::app {

class Runtime;

struct EngineSettingsState {
  ui::engine_settings::EngineSettings settings;

  u16 unit_limit_of_run = 0;  // the setting's, until a saved game brings its own; 0 for none yet

  // What defaults follow from.
  std::string installation_ini;
  bool raspberry_pi = false, light_machine = false;
  ui::engine_settings::ScreenSize display_size;
  i32 handheld_refresh = 0;  // hertz

  ui::engine_settings::ModOffer mods;
  std::string missing_mod_directory;  // a stored folder that isn't there now
  ProfileLayers layers;

  // The dialog, and what it leaves behind when it closes.
  std::optional<ui::engine_settings::Dialog> dialog;
  ui::engine_settings::Page last_page = ui::engine_settings::Page::mods;
  std::optional<ui::engine_settings::DeveloperList> developer_list;
  f32 zoom_at_open = 1;  // of the match
  u16 unit_limit_at_open = 0;
  i32 renderer_retry_seen = 0;

  // Each is made once. What fails stays away for the rest of the run.
  std::optional<ui::engine_settings::DialogFonts> fonts;
  bool fonts_failed = false;
  std::optional<WindowIcon> icon;  // cut to what is visible
  bool icon_failed = false;

  bool pointer_is_touch = false;  // the last event of the mouse came from a finger
  bool vertical_sync_failed = false;
  bool path_credit_held = false;  // others take part in the match: paths cost what they always do
};
EngineSettingsState& engine_settings_state(Runtime&);

ui::engine_settings::Inputs settings_inputs(const EngineSettingsState*, const Options&);  // views into the state

void note_pointer_source(EngineSettingsState&, const SDL_Event&);

// Answers what went wrong.
std::optional<std::string> save_engine_settings(Runtime&, ui::engine_settings::EngineSettings before,
                                                const ui::engine_settings::EngineSettings& after,
                                                bool defaults_restored = false);
void save_frame_stats(Runtime&, bool shown);  // at once, as it is switched with a key too
// On the error stream, and to the player where a message can be shown.
void report_failed_save(Runtime&, const std::string& error);

}  // namespace zq::app
