// Dialog actions: opens the settings dialog, and does what its buttons ask for.
#pragma once

#include <optional>

#include "base/numbers.h"

namespace zq::ui::engine_settings {
enum class DialogAction : u8;
enum class DialogKey : u8;
enum class DialogKind : u8;
struct Dialog;
struct DialogFonts;
struct Locks;
}  // namespace zq::ui::engine_settings
namespace zq::ui::frontend_renderer {
struct RgbaPicture;
}

namespace zq::app {

class Runtime;
struct ScreenInput;

void open_engine_settings_dialog(Runtime&, ui::engine_settings::DialogKind kind);
ui::engine_settings::Locks engine_settings_locks(Runtime&);     // as a dialog that opened now would have them
ui::engine_settings::Dialog* engine_settings_dialog(Runtime&);  // null when none is open
// True when the dialog has closed.
bool take_engine_settings_action(Runtime&, ui::engine_settings::DialogAction action);
// What the machine offers may change while the dialog is open. True when it looks different now.
bool refresh_engine_settings_dialog(Runtime&);

// An input at a place of the dialog's own pixels, `scale` of which are one of the fingers' reach.
ui::engine_settings::DialogAction settings_dialog_input(Runtime&, const ScreenInput& input, i32 x, i32 y, f64 scale);
std::optional<ui::engine_settings::DialogKey> engine_settings_dialog_key(i32 key, u16 modifiers);
bool engine_settings_shortcut(i32 key, u16 modifiers);  // Ctrl and a comma

// Without fonts there is no dialog, and no button that opens it.
const ui::engine_settings::DialogFonts* engine_settings_fonts(Runtime&);
ui::frontend_renderer::RgbaPicture engine_settings_icon(Runtime&);  // may be empty

}  // namespace zq::app
