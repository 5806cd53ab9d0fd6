// Command table: which words a console knows, who carries them out, and where they may be used.
#pragma once

#include <array>
#include <span>

#include "ui/services/token-line.h"

namespace zq::ui::services {

using CommandHandler = void (*)(TokenLine& line);  // the command's own word is the first

// A mask has a bit for each place where a command may be used. One that is used elsewhere isn't found.
struct CommandRegistration {
  std::string_view name;
  CommandHandler handler = nullptr;
  u32 mask = 0;
};

struct CommandTable {
  struct Entry {
    std::array<char, 48> name{};
    CommandHandler handler = nullptr;
    u32 mask = 0;
  };
  std::array<Entry, 256> entries{};
  std::size_t count = 0;
  CommandHandler fallback = nullptr;  // gets the lines that no command takes
  u32 fallback_mask = 0;
};

// Names count without their case; a known one gets the new handler. False when the name is too long or the table full.
bool command_table_set(CommandTable& table, const CommandRegistration& command);
bool command_table_register(CommandTable& table, std::span<const CommandRegistration> commands);  // all that it can

// Both answer the masks of what was carried out, 0 for nothing.
u32 command_dispatch(const CommandTable& table, TokenLine& line, u32 mask);
u32 command_run_script(const CommandTable& table, std::string_view script, const TokenLine& arguments, u32 mask);

}  // namespace zq::ui::services
