// Message log: which lines of a match's log are shown, and where.
#pragma once

#include <functional>
#include <vector>

#include "ui/hud/side-layout.h"
#include "view/world-view.h"

namespace zq::ui::hud {

// In pixels of the picture of column and bars. The log begins at (138, 52).
inline constexpr i32 log_left = 138, log_top = 52;

struct LogLine {
  const MessageEntry* entry = nullptr;
  i32 x = 0, y = 0;
  i32 logo_side = 0;  // of the square at `log_left` that shows who speaks; 0: nobody does
  i32 rows = 1;
  bool current = false;  // the report that the camera was last taken to
};

struct LogRoom {
  i32 row_height = 0;
  i32 most_rows = 0;                           // 0: no limit
  std::function<i32(const LogLine&)> rows_of;  // where the line stands; none: one each
};

// The oldest lines make room for the newest.
std::vector<LogLine> lay_out_message_log(const WorldView& view, const LogRoom& room);

// The dark box behind a row. That of a row beside a logo takes the logo in.
HudRect chat_backdrop_rect(bool indented, i32 y, i32 text_width, i32 row_height);

}  // namespace zq::ui::hud
