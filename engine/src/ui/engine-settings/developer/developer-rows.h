// Developer rows: the list of the mod's rules as the developer page shows it, with the player's changes.
#pragma once

#include <string>
#include <vector>

#include "ui/engine-settings/dialog/dialog-geometry.h"

namespace zq::ui::engine_settings {

enum class DeveloperRowKind : u8 {
  area_header,
  hack,
  hack_name,
  text_line,
  next_match_note,
  switch_item,
  slider,
  caption
};

struct DeveloperRow {
  DeveloperRowKind kind = DeveloperRowKind::area_header;
  i32 focus = control::none;  // its control
  std::size_t area = 0, hack = 0;
  i32 parameter = -1;
  i32 item = -1;  // also of a set: which of its words
  i32 y = 0, height = 0;
  std::string label, value_text;
  // Of no size where there is nothing. `control_rect` is what the pointer hits.
  SourceRect label_rect, control_rect, switch_rect, value_rect, marker_rect;
  bool open = false, on = false, locked = false;
  i32 stop_count = 1, stop = 0;  // of a slider
};

struct DeveloperRows {
  std::vector<DeveloperRow> rows;
  i32 bottom = 0;
};

DeveloperRows place_developer_rows(const Dialog& dialog);
void scroll_developer_rows(DeveloperRows& rows, i32 amount);  // up
const DeveloperRow* developer_row(const DeveloperRows& rows, i32 control);
bool takes_input(const DeveloperRow& row);

// One for each standard hack, with the player's overrides as far as they are in force.
std::vector<data::mod_profile::HackState> shown_hacks(const Dialog& dialog);
std::string active_only_text(const Dialog& dialog);

// The fonts of the list write only ASCII.
std::string ascii_text(std::string_view text);
std::vector<std::string> summary_lines(std::string_view text);
std::string list_value_text(const data::mod_profile::Value& value, std::string_view unit);

}  // namespace zq::ui::engine_settings
