#include "ui/battle-panels/message-log.h"

#include <algorithm>

#include "view/messages.h"
#include "view/world-view.h"

namespace zq::ui::hud {
namespace {

namespace messages = sim::messages;
using messages::ring_size;

// The styles of the log are numbers of old preference files.
enum Style : i32 { kill_leads = 1, most = 2, reports_and_chat = 3 };

bool shown(const WorldView& view, u8 kind) {
  if (view.log_style == most) return kind != messages::aside;
  return view.log_style == reports_and_chat &&
         (view.screen_chat || kind == messages::report || kind == messages::chat || kind == messages::aside);
}

u32 first_of(const WorldView& view) {
  u32 at = view.message_head % ring_size;
  for (i32 i = 0; i < view.line_capacity && at != view.message_tail; ++i) at = (at + ring_size - 1) % ring_size;
  return at;
}

}  // namespace

std::vector<LogLine> lay_out_message_log(const WorldView& view, const LogRoom& room) {
  std::vector<LogLine> lines;
  if (view.line_capacity == 0) return lines;
  const i32 logo = room.row_height * 8 / 10, beside_logo = log_left + logo * 3 / 2;
  i32 rows = 0;
  for (u32 at = first_of(view), i = 0; at != view.message_head && i < ring_size; at = (at + 1) % ring_size, ++i) {
    const MessageEntry& entry = view.messages[at];
    const u8 kind = entry.flags & messages::entry_flag::kind_mask;
    if (view.log_style == kill_leads) {
      if (kind != messages::kill_lead) break;
    } else if (!shown(view, kind)) {
      continue;
    }
    LogLine& line = lines.emplace_back();
    const bool spoken = entry.player_byte < player_count;
    line.entry = &entry;
    line.x = spoken ? beside_logo : log_left;
    line.logo_side = spoken ? logo : 0;
    line.current = (entry.flags & messages::entry_flag::current) != 0;
    if (room.rows_of) line.rows = std::max(1, room.rows_of(entry.text, line.x));
    rows += line.rows;
  }

  // Without room the oldest go, and the newest always stays.
  std::size_t dropped = 0;
  for (; room.most_rows > 0 && rows > room.most_rows && dropped + 1 < lines.size(); ++dropped)
    rows -= lines[dropped].rows;
  lines.erase(lines.begin(), lines.begin() + static_cast<std::ptrdiff_t>(dropped));
  i32 y = log_top;
  for (LogLine& line : lines) {
    line.y = y;
    y += line.rows * room.row_height;
  }
  return lines;
}

i32 highest_message_row(i32 width, i32 height) {
  constexpr i32 longest_message = 36, most_rows = 6;  // as wide as so many rows are high
  i32 highest = 0;
  for (i32 rows = 1; rows <= most_rows; ++rows)
    highest = std::max(highest, std::min(width * rows / longest_message, height / rows));
  return highest;
}

HudRect chat_backdrop_rect(bool indented, i32 y, i32 text_width, i32 row_height) {
  constexpr i32 beside = 4, above = 1;
  return {log_left - beside, y - above, text_width + 2 * beside + (indented ? row_height : 0), row_height + 2 * above};
}

}  // namespace zq::ui::hud
