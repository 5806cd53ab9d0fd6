// Parts of the settings dialog, found by what stands on them.
#pragma once

#include <algorithm>
#include <string_view>

#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::test {

// The part that has this text, or the control behind this label. Of no size when there is none.
inline ui::engine_settings::SourceRect settings_part(const ui::engine_settings::Dialog& dialog, std::string_view text) {
  using ui::engine_settings::LayoutPart;
  const auto parts = dialog_layout(dialog, nullptr);
  const auto named =
      std::find_if(parts.begin(), parts.end(), [text](const LayoutPart& part) { return part.text == text; });
  const auto control = std::find_if(named, parts.end(), [](const LayoutPart& part) { return part.control >= 0; });
  return control == parts.end() ? ui::engine_settings::SourceRect{} : control->rect;
}

}  // namespace zq::test
