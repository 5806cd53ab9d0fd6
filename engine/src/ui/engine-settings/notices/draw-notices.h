// Draw notices: the pictures of notices and prompts.
#pragma once

#include "ui/engine-settings/drawing/dialog-style.h"
#include "ui/engine-settings/notices/notices.h"

namespace zq::ui::engine_settings {

void draw_notice(const TextBrush& brush, const Notice& notice, const RgbaPicture& icon);
void draw_prompt(const TextBrush& brush, const Prompt& prompt, const RgbaPicture& icon);

}  // namespace zq::ui::engine_settings
