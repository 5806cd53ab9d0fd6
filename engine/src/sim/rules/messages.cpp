// Messages: the log and what is written into it.
#include "sim/rules/messages.h"

#include "base/unwritten.h"

namespace zq::sim::messages {

// Holds the entry points of the message log: its options and lines, the units it reported, and the
// posts of notices, chat and departures. Two posts, those for an elimination and for a kill lead,
// return quietly; every other function passes its own name to unwritten.
i32 line_capacity(const Game&) { unwritten("line_capacity"); }
i32 text_scroll(const Game&) { unwritten("text_scroll"); }
void set_log_options(Game&, i32, i32, i32, u32) { unwritten("set_log_options"); }
const char* message_line(const Game&, u32) { unwritten("message_line"); }
const char* translate(const Hooks&, const char*) { unwritten("translate"); }
void clear_messages(Game&) { unwritten("clear_messages"); }
bool expire_oldest_message(Game&) { unwritten("expire_oldest_message"); }
bool track_next_reported_unit(World&, const Hooks&) { unwritten("track_next_reported_unit"); }
void cycle_reported_units(World&, const Hooks&) { unwritten("cycle_reported_units"); }
void post_message(World&, const char*, u8, u16, u8, const Hooks&) { unwritten("post_message"); }
void post_notice(World&, const char*, const Hooks&) { unwritten("post_notice"); }
// Returns without using the world, the player or the hooks, so an elimination adds no line and the
// caller simply goes on.
void post_elimination(World&, const Player&, const Hooks&) {}
void post_kill_lead(World&, const Player&, i16, const Hooks&) {}
void format_kill_lead(char*, std::size_t, const char*, const char*, i16) { unwritten("format_kill_lead"); }
void post_chat(World&, const Player&, const char*, u8, const char*, const Hooks&) { unwritten("post_chat"); }
void post_departure(World&, u8, const Hooks&) { unwritten("post_departure"); }

}  // namespace zq::sim::messages
