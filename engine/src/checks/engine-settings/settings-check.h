// The program's check of its settings: their button and dialog over menus and matches, and all that obeys them.
#pragma once

namespace zq::app {

class Runtime;
class SettingsDriver;

// Empties the preferences file, and throws std::runtime_error at the first fault.
void check_engine_settings(Runtime&);

namespace settings_check {

// In the order in which they run.
void button_under_overlay(SettingsDriver&);
void button_on_menu(SettingsDriver&);
void screen_size(SettingsDriver&);
void dialog_on_menu(SettingsDriver&);  // with the next three
void developer_mode(SettingsDriver&);
void touch_section(SettingsDriver&);
void mods_section(SettingsDriver&);
void window_sizes(SettingsDriver&);
void over_a_match(SettingsDriver&);  // with the next two, in each size of the window
void game_played_alone(SettingsDriver&);
void shared_game(SettingsDriver&);
void output_obeys(SettingsDriver&);  // leaves a skirmish running
void game_obeys(SettingsDriver&);

}  // namespace settings_check
}  // namespace zq::app
