// Rows: the settings of a page from top to bottom, each with its control and its texts, as far as the page is scrolled.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "ui/engine-settings/developer/developer-rows.h"
#include "ui/engine-settings/dialog/dialog-geometry.h"

namespace zq::ui::engine_settings {

struct Row {
  Setting setting{};
  i32 control = control::none;
  Lock lock = Lock::none;
  bool status_hint = false;  // the hints tell the state of the control
  i32 top = 0, height = 0;   // to the next row
  // Of no size where there is nothing.
  SourceRect label_rect, lock_rect, control_rect, value_rect;
  std::array<SourceRect, 4> hint_rects{};
  std::size_t hint_lines = 0;
};

struct ScrolledRows {
  std::vector<Row> rows;
  i32 bottom = 0;  // below the last row
  DeveloperRows list;
  ScrollArea area;
  Scrolling scrolling;
};
// Placed anew for each input and each frame.
ScrolledRows open_rows(const Dialog& dialog);

// Moved up by so much.
SourceRect raised(SourceRect rect, i32 amount);

const Row* row_of(const ScrolledRows& rows, i32 control);
i32 scroll_showing(const ScrolledRows& rows, std::size_t row);  // how far to scroll so that all of the row is seen

// The list of choices that is open, unless its row is gone.
struct OpenList {
  const Row& row;
  SourceRect rect;
  i32 count = 0, shown = 0;
};
std::optional<OpenList> open_list(const Dialog& dialog, const ScrolledRows& rows);

}  // namespace zq::ui::engine_settings
