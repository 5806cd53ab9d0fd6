/*
 * Keeps console commands in a fixed array and runs lines against it. Registering overwrites the
 * entry of that name or appends one. A script is cut at its line feeds; each line is parsed, has
 * its arguments put in and goes to dispatch, where the first word picks the handler.
 */
#include "ui/services/command-table.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::ui::services {
namespace {

template <class Table>
auto find(Table& table, std::string_view name) {
  const auto end = table.entries.begin() + static_cast<std::ptrdiff_t>(table.count);
  const auto found = std::find_if(table.entries.begin(), end, [name](const CommandTable::Entry& entry) {
    return base::same_letters(std::string_view{entry.name.data()}, name);
  });
  return found == end ? nullptr : &*found;
}

}  // namespace

bool command_table_set(CommandTable& table, const CommandRegistration& command) {
  CommandTable::Entry* entry = find(table, command.name);
  if (!entry) {
    // A name has at most 47 letters, as `find` reads the array up to a closing zero. `entry` is
    // null here, but sizeof needs its type alone.
    if (command.name.size() >= sizeof entry->name || table.count == table.entries.size()) return false;
    entry = &table.entries[table.count++];
    entry->name = {};
    std::ranges::copy(command.name, entry->name.begin());
  }
  entry->handler = command.handler;
  entry->mask = command.mask;
  return true;
}

bool command_table_register(CommandTable& table, std::span<const CommandRegistration> commands) {
  bool all = true;
  for (const CommandRegistration& command : commands) all &= command_table_set(table, command);
  return all;
}

u32 command_dispatch(const CommandTable& table, TokenLine& line, u32 mask) {
  if (!line.count) return 0;
  const CommandTable::Entry* entry = find(table, line.tokens[0]);
  if (entry && (entry->mask & mask)) {
    entry->handler(line);
    return entry->mask;
  }
  // A known command whose mask shares no bit with `mask` ends up here too, just like an unknown
  // word.
  if (!table.fallback || !(table.fallback_mask & mask)) return 0;
  table.fallback(line);
  return table.fallback_mask;
}

u32 command_run_script(const CommandTable& table, std::string_view script, const TokenLine& arguments, u32 mask) {
  u32 done = 0;
  while (!script.empty()) {
    const std::string_view text = script.substr(0, script.find('\n'));
    // The last line may have no line feed: for "b" the limit removes one letter, not two.
    script.remove_prefix(std::min(text.size() + 1, script.size()));
    TokenLine line;
    token_line_parse(line, text);
    token_line_expand_arguments(line, arguments);
    done |= command_dispatch(table, line, mask);
  }
  return done;
}

}  // namespace zq::ui::services
