// Widgets of the open menu, by their names.
#pragma once

#include <string>
#include <string_view>

#include "formats/gui-layout.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct FrontendView;

ui::gui_layout::Gadget* widget(Runtime&, std::string_view name);               // case and all; null when there is none
ui::gui_layout::ButtonFields* button_widget(Runtime&, std::string_view name);  // null when it is no button either
void grey_button(Runtime&, std::string_view name);
void set_widget_text(Runtime&, std::string_view name, const std::string& text);  // of a button or a label
// With a status that isn't 0, the others of the button's group go off.
void set_button_status(Runtime&, std::string_view name, i16 status);
void set_button_stage(Runtime&, const std::string& name, i32 stage);
void refresh_help_text(Runtime&);  // what the hovered gadget is for

void load_logo_textures(FrontendView&, AssetStore&);

}  // namespace zq::app
