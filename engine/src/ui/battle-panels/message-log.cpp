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

struct Text {
  std::vector<LogLine> lines;  // those of the chat may be too long for one
  i32 rows = 0;
  i32 weight = 0;  // what weighs less makes room first
};

// The newest weighs most, and so does what was said last. Next comes what that may answer.
std::vector<Text> texts_of(const std::vector<LogLine>& lines) {
  std::vector<Text> texts;
  for (const LogLine& line : lines) {
    if (texts.empty() || !messages::goes_on(*texts.back().lines.back().entry, *line.entry)) texts.emplace_back();
    texts.back().lines.push_back(line);
    texts.back().rows += line.rows;
  }
  if (!texts.empty()) texts.back().weight = 2;
  i32 weight = 2;
  for (auto text = texts.rbegin(); text != texts.rend() && weight > 0; ++text)
    if (is_chat(text->lines.front())) text->weight = weight--;
  return texts;
}

// True where a text went that has some weight, or the next report would push one out.
bool make_room(std::vector<LogLine>& lines, i32 most_rows) {
  std::vector<Text> texts = texts_of(lines);
  i32 rows = 0, with_weight = !texts.empty() && is_chat(texts.back().lines.front());
  for (const Text& text : texts) rows += text.rows, with_weight += text.weight ? text.rows : 0;
  for (const i32 weight : {0, 1}) {
    std::erase_if(texts, [&](const Text& text) {
      const bool goes = rows > most_rows && text.weight == weight;
      if (goes) rows -= text.rows;
      return goes;
    });
  }
  lines.clear();
  for (const Text& text : texts) lines.insert(lines.end(), text.lines.begin(), text.lines.end());
  return with_weight > most_rows;
}

}  // namespace

MessageLog lay_out_message_log(const WorldView& view, const LogRoom& room) {
  MessageLog log;
  std::vector<LogLine>& lines = log.lines;
  if (view.line_capacity == 0) return log;
  const i32 logo = room.row_height * 8 / 10, beside_logo = log_left + logo * 3 / 2;
  for (u32 at = messages::newest_texts(view, view.line_capacity); at != view.message_head; at = (at + 1) % ring_size) {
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

  if (room.most_rows > 0) log.crowded = make_room(lines, room.most_rows);
  i32 y = log_top;
  for (LogLine& line : lines) {
    line.y = y;
    y += line.rows * room.row_height;
  }
  return log;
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
