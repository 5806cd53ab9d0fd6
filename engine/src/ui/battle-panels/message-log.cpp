/*
 * Picks the lines to show from the ring of messages and gives each a place. `lay_out_message_log`
 * walks back from the head to find where to start, goes forward filtering by the style of the log,
 * then drops lines from the top until the rest fit. The lines point into the view's messages, so
 * they must not outlive them.
 */
#include "ui/battle-panels/message-log.h"

#include <algorithm>
#include <cstring>

#include "view/messages.h"
#include "view/world-view.h"

namespace zq::ui::hud {
namespace {

namespace messages = sim::messages;
using messages::ring_size;

// The styles of the log are numbers of old preference files.
enum Style : i32 { kill_leads = 1, most = 2, reports_and_chat = 3 };

// Style `most` hides asides alone. `reports_and_chat` always shows reports, chat and asides, and
// the other kinds only with `screen_chat` on. Other styles show nothing here; the caller deals
// with `kill_leads` itself.
bool shown(const WorldView& view, u8 kind) {
  if (view.log_style == most) return kind != messages::aside;
  return view.log_style == reports_and_chat &&
         (view.screen_chat || kind == messages::report || kind == messages::chat || kind == messages::aside);
}

// One below the other. Answers how many rows they take.
i32 place_lines(std::vector<LogLine>& lines, const LogRoom& room) {
  i32 rows = 0;
  for (LogLine& line : lines) {
    line.y = log_top + rows * room.row_height;
    if (room.rows_of) line.rows = std::max(1, room.rows_of(line));
    rows += line.rows;
  }
  return rows;
}

}  // namespace

std::vector<LogLine> lay_out_message_log(const WorldView& view, const LogRoom& room) {
  std::vector<LogLine> lines;
  u16 at = view.message_head;
  // Goes back at most `line_capacity` - 1 entries, or to the tail. Hidden kinds count too, so
  // fewer lines may be shown.
  for (i32 back = 1; back < view.line_capacity && at != view.message_tail; ++back)
    at = static_cast<u16>((at + ring_size - 1) % ring_size);
  // With rows of 20 the logo is 16 wide and the text starts 24 to the right of `log_left`.
  const i32 logo = room.row_height * 8 / 10, beside_logo = log_left + logo * 3 / 2;
  for (; at != view.message_head; at = static_cast<u16>((at + 1) % ring_size)) {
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
  }
  // `place_lines` must stand first in the condition, since it sets the positions even when there
  // is no limit. After each removal all lines are placed anew, because `rows_of` may depend on
  // where a line stands. The newest line stays even if it is too tall alone.
  while (place_lines(lines, room) > room.most_rows && room.most_rows > 0 && lines.size() > 1)
    lines.erase(lines.begin());
  return lines;
}

HudRect chat_backdrop_rect(bool indented, i32 y, i32 text_width, i32 row_height) {
  constexpr i32 beside = 4, above = 1;
  return {log_left - beside, y - above, text_width + 2 * beside + (indented ? row_height : 0), row_height + 2 * above};
}

}  // namespace zq::ui::hud
