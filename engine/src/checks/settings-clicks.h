// Clicks of the program itself on its settings dialog, over the menus or over a match.
#pragma once

#include <string>

#include "app/match/view/camera/match-camera.h"

namespace zq::ui::engine_settings {
struct Dialog;
enum class Page : u8;
enum class Setting : u8;
}  // namespace zq::ui::engine_settings

namespace zq::app {

class Runtime;

MapPoint settings_point(const Runtime&, i32 x, i32 y);  // on the frame, from the dialog's own pixels

// All throw when the dialog doesn't show what is to be clicked.
void open_settings_page(Runtime&, ui::engine_settings::Page page);
void turn_settings_page(Runtime&, ui::engine_settings::Page page);  // of the dialog that is open
bool reveal_setting(Runtime&,
                    ui::engine_settings::Setting setting);  // scrolls until it is seen; false when it never is
enum class ControlPart : u8 { middle, left_end, right_end };
void click_setting(Runtime&, ui::engine_settings::Setting setting, ControlPart part = ControlPart::middle);
void cancel_settings(Runtime&);
void idle_over_settings(Runtime&);  // draws frames, each after the time of a tick

// The number of a mod on the page of mods; of a folder as the settings name it, empty for none. `no_question` when it
// isn't offered.
i32 offered_mod(const ui::engine_settings::Dialog& dialog, const std::string& folder);
// Each opens a question on the page of mods. False when the mod's row has no such button.
bool click_mod(ui::engine_settings::Dialog& dialog, i32 mod);
bool click_roll_back(ui::engine_settings::Dialog& dialog, i32 mod);

}  // namespace zq::app
