// Text breaking: words and folders on lines of a limited width. What is too long for a line continues on the next.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/engine-settings/dialog/hints.h"

namespace zq::ui::engine_settings {

std::vector<std::string> broken_words(std::string_view text, i32 width, const TextWidth& measure);
std::vector<std::string> broken_path(std::string_view path, i32 width, const TextWidth& measure);  // behind its strokes

}  // namespace zq::ui::engine_settings
