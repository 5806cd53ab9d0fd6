/*
 * Parses chat lines into commands, tells from one table who may give them and what they touch, and
 * applies the host's choices to the session record. A line is parsed first; the trait questions
 * then take the parsed kind, and applying it answers whether the session differs from before. Two
 * helpers stand apart: one words the speed lock, the other reduces a name to a plain file name.
 */
#include "netgame/recorder-commands.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "base/ascii.h"

namespace zq::netgame {
namespace {

using enum RecorderCommand;

// Bits, so that one command can carry several of them.
enum Trait : u8 { of_session = 1, of_speed = 2, hosts_only = 4 };

constexpr struct {
  std::string_view word;
  RecorderCommand kind;
  u8 traits;
} commands[] = {
    {"report", report, 0},
    {"reportmod", reportmod, 0},
    {"record", record, 0},
    {"syncon", syncon, of_speed | hosts_only},
    {"syncoff", syncoff, of_speed | hosts_only},
    {"cmdwarp", cmdwarp, hosts_only},
    {"base", RecorderCommand::base, hosts_only},
    {"baseoff", baseoff, hosts_only},
    {"voteready", voteready, of_session},
    {"ready", ready, of_session},
    {"votego", votego, of_session},
    {"forcego", forcego, of_session},
    {"fakewatch", fakewatch, of_session},
    {"autopause", autopause, of_session | hosts_only},
    {"f1off", f1off, of_session | hosts_only},
    {"randmap", randmap, of_session | hosts_only},
    {"randmapex", randmapex, of_session | hosts_only},
};

bool has_trait(RecorderCommand kind, Trait trait) {
  return std::ranges::any_of(commands,
                             [&](const auto& command) { return command.kind == kind && (command.traits & trait); });
}

// A missing argument, or one that is no number, counts as 0. The clamp comes before the narrowing
// to `i8`, so "300" gives 10 and not a wrapped value.
i8 speed_argument(const RecorderCommandLine& command, std::size_t index) {
  constexpr long fastest = 10;
  const long speed = index < command.arguments.size() ? std::strtol(command.arguments[index].c_str(), nullptr, 10) : 0;
  return static_cast<i8>(std::clamp(speed, -fastest, fastest));
}

}  // namespace

RecorderCommandLine parse_recorder_command(std::string_view line) {
  // "<Ann> .syncon 2 5" has its "> " at 4, so six characters go and ".syncon 2 5" is left.
  if (const std::size_t name_end = line.find("> "); line.starts_with('<') && name_end != line.npos)
    line.remove_prefix(name_end + 2);
  std::istringstream words{std::string{line}};
  std::string word;
  RecorderCommandLine parsed;
  // A word that was read has at least one character, so `word[0]` exists. Ordinary chat leaves
  // here with kind `none`.
  if (!(words >> word) || word[0] != '.') return parsed;
  for (const auto& command : commands) {
    if (zq::base::same_letters(command.word, word.substr(1))) parsed.kind = command.kind;
  }
  while (parsed.kind != none && words >> word) parsed.arguments.push_back(word);
  return parsed;
}

bool recorder_session_command(RecorderCommand kind) { return has_trait(kind, of_session); }
bool recorder_speed_command(RecorderCommand kind) { return has_trait(kind, of_speed); }
bool recorder_command_host_only(RecorderCommand kind) { return has_trait(kind, hosts_only); }

bool recorder_apply_host_command(RecorderSession& session, const RecorderCommandLine& command) {
  // Kept for the comparison at the end: a second `autopause` changes nothing and answers false.
  const RecorderSession before = session;
  switch (command.kind) {
    case syncon:
      session.speed_lock = 1;
      session.lower = speed_argument(command, 0);
      // The lower limit is set first because the upper one is raised to it: "5 2" locks at 5 to 5,
      // and "-3" alone locks from -3 to 0.
      session.upper = std::max(session.lower, speed_argument(command, 1));
      break;
    case syncoff:
      session.speed_lock = 0;
      break;
    case autopause:
      session.autopause = 1;
      break;
    case f1off:
      session.f1off = 1;
      break;
    case cmdwarp:
      // A toggle, so unlike the cases above a repeat undoes it and counts as a change.
      session.command_warp = !session.command_warp;
      break;
    default:
      break;
  }
  return session != before;
}

std::string speed_lock_announcement(const RecorderSession& session) {
  if (!session.speed_lock) return "Speed unlocked";
  return "Speed locked between " + std::to_string(session.lower) + " and " + std::to_string(session.upper);
}

std::string plain_file_name(std::string_view name) {
  // Without a separator `npos + 1` wraps to 0 and nothing is removed.
  name.remove_prefix(name.find_last_of("/\\") + 1);
  // Leading dots go, so ".." can't survive; `min` turns `npos` into the whole length when only
  // dots and spaces are left. "../a:b.txt" ends as "a_b.txt".
  name.remove_prefix(std::min(name.find_first_not_of(". "), name.size()));
  std::string plain{name};
  std::ranges::replace_if(
      plain,
      [](char c) { return static_cast<u8>(c) < ' ' || std::string_view{":*?\"<>|"}.find(c) != std::string_view::npos; },
      '_');
  return plain;
}

}  // namespace zq::netgame
