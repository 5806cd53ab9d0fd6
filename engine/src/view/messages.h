// Messages: the log of lines that a match shows its player.
#pragma once

#include <cstddef>
#include <string_view>

#include "base/numbers.h"
#include "view/world-view.h"

namespace zq::sim::messages {

constexpr u32 ring_size = 30;
constexpr u32 line_bytes = 64;  // with the end mark

// The style of the log decides by its kind whether a line is shown.
enum Kind : u8 {
  report = 1,  // of units
  news = 2,    // of the match and the program
  kill_lead = news,
  chat = 4,
  elimination = chat,
  aside = 8,    // from the whiteboard, or a command given by a key or the share panel
  notice = 16,  // the log keeps it as 0, so it never shows among the kill leads, as `news` does
};

// Bits of `MessageEntry::flags`.
namespace entry_flag {
constexpr u8 kind_mask = 15, visited = 16, current = 32;  // the last two: of the unit that the line reports
}

// A missing function means: do nothing, answer none.
struct Hooks {
  void* user = nullptr;
  void (*play_sound)(void* user, const char* name) = nullptr;
  void (*changed)(void* user) = nullptr;
  const char* (*translate)(void* user, const char* text) = nullptr;
  u32 (*random)(void* user) = nullptr;  // chooses among phrases; no rule may depend on it
  void (*chat_sink)(void* user, const char* line) = nullptr;
  void (*chat_echo)(void* user, const char* line) = nullptr;
  u8 (*session_kind)(void* user) = nullptr;
  void (*center_on)(void* user, i32 x, i32 z, bool flag) = nullptr;
  const char* (*side_name)(void* user, u32 side) = nullptr;
  const char* (*elimination_phrase)(void* user, u32 index) = nullptr;
  const char* (*kill_lead_format)(void* user, const Player& player, i16 kills) = nullptr;
};

i32 line_capacity(const WorldView& view);
i32 text_scroll(const WorldView& view);
void set_log_options(WorldView& view, i32 capacity, i32 scroll, i32 style, u32 screen_chat);

const char* message_line(const WorldView& view, u32 index);
const char* translate(const Hooks& hooks, const char* text);
void clear_messages(WorldView& view);
bool expire_oldest_message(WorldView& view);

// They bring the view to the unit that a message reports.
bool track_next_reported_unit(WorldView& view, const Hooks& hooks);
void cycle_reported_units(WorldView& view, const Hooks& hooks);

void post_message(WorldView& view, const char* text, u8 kind, u16 unit, u8 player_byte, const Hooks& hooks);
void post_notice(WorldView& view, const char* text, const Hooks& hooks);
void post_elimination(WorldView& view, const Player& player, const Hooks& hooks);
void post_kill_lead(WorldView& view, const Player& player, i16 kills, const Hooks& hooks);
void format_kill_lead(char* buffer, std::size_t size, const char* format, const char* name, i16 kills);
// `recipient` may be missing.
void post_chat(WorldView& view, const Player& player, const char* text, u8 kind, const char* recipient,
               const Hooks& hooks);
void post_departure(WorldView& view, u8 player, const Hooks& hooks);

}  // namespace zq::sim::messages
