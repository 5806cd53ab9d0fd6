// A settings dialog that tests use as players do: by what stands on it.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::ui::engine_settings {

struct SettingsDialog : Dialog {
  explicit SettingsDialog(Page page = Page::graphics, const EngineSettings& settings = {}, const Locks& locks = {},
                          const ModOffer& mods = {}, const OfferedPages& offered = {}) {
    open_dialog(*this, {.settings = settings,
                        .defaults = settings,
                        .locks = locks,
                        .version = "",
                        .page = page,
                        .acceleration = {},
                        .mods = mods,
                        .hack_states = {},
                        .offered = offered});
  }

  // The control on the same line as a label, or the part that has this text itself. Of no size when there is none.
  SourceRect find(std::string_view text) const {
    const auto parts = dialog_layout(*this, nullptr);
    const auto named =
        std::find_if(parts.begin(), parts.end(), [text](const LayoutPart& part) { return part.text == text; });
    if (named == parts.end()) return {};
    if (named->control != control::none) return named->rect;
    const auto next = std::find_if(named, parts.end(), [](const LayoutPart& part) { return part.control >= 0; });
    return next == parts.end() ? SourceRect{} : next->rect;
  }
  DialogAction click(i32 x, i32 y) {
    dialog_pointer_down(*this, x, y);
    return dialog_pointer_up(*this, x, y);
  }
  DialogAction click(std::string_view text) {
    const SourceRect rect = find(text);
    return click(rect.x + rect.width / 2, rect.y + rect.height / 2);
  }
  std::string texts() const {
    std::string all;
    for (const LayoutPart& part : dialog_layout(*this, nullptr)) all += part.text + "\n";
    return all;
  }
};

}  // namespace zq::ui::engine_settings
