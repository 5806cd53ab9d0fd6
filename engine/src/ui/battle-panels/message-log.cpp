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

bool shown(const WorldView& view, u8 kind) {
  if (view.log_style == most) return kind != messages::aside;
  return view.log_style == reports_and_chat &&
         (view.screen_chat || kind == messages::report || kind == messages::chat || kind == messages::aside);
}

bool is_chat(const LogLine& line) { return (line.entry->flags & messages::entry_flag::kind_mask) == messages::chat; }

// A long line of the chat comes in parts, each a message of its own, and all but the last nearly full.
bool said_on(const LogLine& part, const LogLine& next) {
  constexpr i32 apart = 15;  // ticks, where they come from another machine
  return is_chat(part) && is_chat(next) && part.entry->player_byte == next.entry->player_byte &&
         next.entry->tick - part.entry->tick <= apart && std::strlen(part.entry->text) > messages::line_bytes / 2;
}

i32 rows_of(const std::vector<LogLine>& lines) {
  i32 rows = 0;
  for (const LogLine& line : lines) rows += line.rows;
  return rows;
}

// The oldest go, lines of the chat with all their parts. The newest always stays, and so does what was said last.
void make_room(std::vector<LogLine>& lines, i32 most_rows) {
  i32 rows = rows_of(lines);
  std::vector<std::vector<LogLine>> texts;
  for (const LogLine& line : lines) {
    if (texts.empty() || !said_on(texts.back().back(), line)) texts.emplace_back();
    texts.back().push_back(line);
  }
  const auto said = std::find_if(texts.rbegin(), texts.rend(), [](const auto& text) { return is_chat(text.front()); });
  lines.clear();
  for (const auto& text : texts) {
    const bool stays = &text == &texts.back() || (said != texts.rend() && &text == &*said);
    if (rows > most_rows && !stays)
      rows -= rows_of(text);
    else
      lines.insert(lines.end(), text.begin(), text.end());
  }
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
  }

  if (room.most_rows > 0) make_room(lines, room.most_rows);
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
