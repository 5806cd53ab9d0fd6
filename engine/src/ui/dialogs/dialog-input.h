// Dialog input: the top dialog takes every event, and its buttons answer the question.
#pragma once

#include <string_view>

#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
struct ScreenRegistry;
}

namespace zq::ui::frontend_dialogs {

// Over all screens, above all other layers.
void register_frontend_dialog_screens(app::ScreenRegistry& registry);

std::size_t dialog_count();
DialogKind dialog_kind();                                                       // of the top one
bool dialog_click(const app::ScreenContext& context, std::string_view gadget);  // false when there is no such gadget

}  // namespace zq::ui::frontend_dialogs
