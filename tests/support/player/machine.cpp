/*
 * Plays a game in another process by way of files in its home folder: a command is appended as a
 * line to "commands", and the answer file of the same number is awaited. The counter here and the
 * one in the player must therefore advance together, one step a line. The menu steps are all made
 * of such questions, and the awaiting forms repeat a question until its answer suits. The
 * functions at the end bring several machines into one match and take the first of them as host.
 */
#include "support/player/machine.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <thread>

#include "support/command.h"

namespace zq::test {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// Each ask and each await counts this anew, so an await whose last question is answered late can
// last nearly twice as long.
constexpr auto patience = 300s;

}  // namespace

Machine::Machine(std::string name, int port, const std::vector<std::string>& options, const std::filesystem::path& game,
                 std::vector<std::string> environment)
    : name_(std::move(name)) {
  std::vector<std::string> words = {"test-player",
                                    "--mute",
                                    "--skip-intro",
                                    "--max-fps",
                                    "30",
                                    "--preferences-file",
                                    "preferences.conf",
                                    "--game-dir",
                                    game.empty() ? program_folder() / "Content" : game,
                                    "--dplay-port",
                                    std::to_string(port)};
  words.insert(words.end(), options.begin(), options.end());
  environment.insert(environment.begin(), "SDL_VIDEO_DRIVER=dummy");  // unless a later one names another
  process_ = std::make_unique<StartedProgram>(words, home(), environment);
}

void Machine::fail(const std::string& what) {
  throw std::runtime_error(name_ + ": " + what + "\n" + process_->output());
}

std::string Machine::ask(const std::string& command) {
  // The stream is a temporary, so the whole line is written and closed before the wait begins. The
  // player leaves a line alone until its line feed is there.
  std::ofstream{home() / "commands", std::ios::app} << command << '\n';
  // Counts from one, as the player does: the first command is answered by "answer-1".
  const std::filesystem::path file = home() / ("answer-" + std::to_string(++asked_));
  for (const auto deadline = Clock::now() + patience; !exists(file); std::this_thread::sleep_for(4ms)) {
    // The file is looked for once more, because the process may answer and end between the loop's
    // test and this one.
    if (!process_->running() && !exists(file)) fail("ended before it answered " + command);
    if (Clock::now() > deadline) fail("no answer to " + command);
  }
  const auto bytes = read_file(file);
  // The player renames a finished file into place, so what exists is complete and has at least its
  // mark: "+providers" becomes "providers".
  const std::string answer{bytes.begin() + 1, bytes.end()};
  remove(file);
  if (bytes[0] != '+') fail(answer);
  return answer;
}

void Machine::run(std::initializer_list<std::string> commands) {
  for (const std::string& command : commands) ask(command);
}

std::string Machine::await(const std::string& command, const std::function<bool(const std::string&)>& wanted) {
  for (const auto deadline = Clock::now() + patience;;) {
    // Asked before the deadline is looked at, so a suitable answer counts however late it comes.
    const std::string answer = ask(command);
    if (wanted(answer)) return answer;
    if (Clock::now() > deadline) fail(command + " still answers \"" + answer + "\"");
  }
}

void Machine::await(const std::string& command, const std::string& answer) {
  await(command, [&](const std::string& given) { return given == answer; });
}

void Machine::await_part(const std::string& command, const std::string& part) {
  await(command, [&](const std::string& given) { return given.find(part) != given.npos; });
}

void Machine::open_game_list() {
  if (ask("screen") == "game_list") return;
  ask("press MULTI");
  await("screen", "providers");
  ask("press SELECT");
  if (ask("screen") == "game_list") return;  // an online room needs no address
  run({"fill ADDRESS 127.0.0.1", "key Return"});
}

void Machine::host(const std::string& password) {
  open_game_list();
  run({"press STARTNEW", "fill GAMENAME Game of " + name_, "fill NICKNAME " + name_, "fill PASSWORD " + password,
       "press OK"});
  await("screen", "battle_room");
}

void Machine::ask_to_join(const std::string& password, bool watch) {
  const std::string button = watch ? "WATCH" : "JOINGAME";
  open_game_list();
  // The answer to the press is ignored; what counts is whether the button is usable after it, so
  // the list is refreshed before every look.
  await("press UPDATE", [&](const std::string&) { return ask("usable " + button) == "yes"; });
  ask("fill NICKNAME " + name_);
  if (ask("usable PASSWORD") == "yes") ask("fill PASSWORD " + password);
  await("press-if-usable " + button, "yes");  // a game whose host is busy leaves the list for a while
}

void Machine::join(const std::string& password, bool watch) {
  ask_to_join(password, watch);
  if (ask("screen") != "battle_room") fail("was not let in: " + ask("message"));
  // No seat at all may still show colour 255, not just this machine's own.
  await("seats", [](const std::string& seats) { return seats.find("colour 255") == seats.npos; });
}

void Machine::choose_map(const std::string& map) { run({"press MAP", "row MAPNAMES " + map, "press LOAD"}); }

void Machine::add_computer(int seat) {
  const std::string name = "PLAYER" + std::to_string(seat);
  ask("press " + name);
  const std::string shown = await("text " + name, [](const std::string& text) { return text != "UNUSED"; });
  if (shown == "[BLOCKED]") ask("press " + name);  // the host's first press closes a seat
}

void get_ready(const std::vector<Machine*>& machines) {
  Machine& host = *machines.front();
  for (Machine* machine : machines) machine->await("text MAPNAME", host.ask("text MAPNAME"));
  const auto is_ready = [](Machine& machine) {
    const std::string seats = machine.ask("seats");
    // A name that is not found gives npos, which min turns into the length, so that substr yields
    // an empty text instead of throwing, and the machine counts as not ready.
    const std::string_view own = std::string_view{seats}.substr(std::min(seats.find(machine.name()), seats.size()));
    // Cut at the line's end, or another seat's " ready" would count for this one.
    return own.substr(0, own.find('\n')).find(" ready") != own.npos;
  };
  // Who was ready before he heard of the map is so no longer.
  host.await("usable START", [&](const std::string& usable) {
    // The presses happen inside the condition, so each look at START that finds it unusable brings
    // another round over the machines, the host included.
    for (Machine* machine : machines)
      if (usable != "yes" && !is_ready(*machine)) machine->ask("press READY0");
    return usable == "yes";
  });
}

void start_match(const std::vector<Machine*>& machines) {
  get_ready(machines);
  machines.front()->ask("press START");
  for (Machine* machine : machines) machine->await("screen", "match");
}

}  // namespace zq::test
