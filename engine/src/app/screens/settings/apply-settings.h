// The engine's settings: read at the start, and put into effect whenever they change.
#pragma once

#include "base/numbers.h"

namespace zq::present {
struct TextStyle;
}
namespace zq::ui::engine_settings {
struct AccelerationStatus;
struct EngineSettings;
struct GameOptions;
enum class MenuScaling : u8;
}  // namespace zq::ui::engine_settings

namespace zq::app {

class Runtime;
struct EngineSettingsState;
struct Options;
struct RunState;

void load_engine_settings(Runtime&);  // once
// Changes only what differs from the settings before.
void apply_engine_settings(Runtime&, const ui::engine_settings::EngineSettings& next);
// The game's own options may have changed in a match or on its own screens.
void take_live_settings(Runtime&);
void take_playing_music(Runtime&, ui::engine_settings::GameOptions& options);  // its track and kind

const ui::engine_settings::EngineSettings& engine_settings(Runtime&);
ui::engine_settings::MenuScaling menu_scaling(const EngineSettingsState*);
present::TextStyle game_text_style(const EngineSettingsState*, const Options&);

struct AccelerationReport {
  bool acceleration_unavailable = false, vertical_sync_unavailable = false;
};
// `status` is for the dialog.
AccelerationReport acceleration_report(Runtime&, ui::engine_settings::AccelerationStatus& status);

void apply_vertical_sync(Runtime&);
void request_soft_restart(RunState&);

}  // namespace zq::app
