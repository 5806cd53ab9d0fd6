// Game options: the game's own preferences as the settings dialog shows them.
#pragma once

namespace zq::audio {
struct MusicRows;
}
namespace zq::ui::engine_settings {
struct EngineSettings;
struct GameOptions;
}  // namespace zq::ui::engine_settings
namespace zq::ui::frontend_state::initialization {
struct Preferences;
}

namespace zq::app {

audio::MusicRows music_rows(const ui::engine_settings::GameOptions& options);

// Which track plays is the music's own affair.
void read_game_options(ui::engine_settings::EngineSettings& settings,
                       const ui::frontend_state::initialization::Preferences& preferences);
void write_game_options(ui::frontend_state::initialization::Preferences& preferences,
                        const ui::engine_settings::EngineSettings& settings);

}  // namespace zq::app
