/*
 * Starts the game with its temporary folder inside its own home, then looks there every 10 ms
 * until a game is discovered. It gives up when the program ends or ten minutes have passed.
 */
#include "support/programs/controlled-game.h"

#include <chrono>
#include <stdexcept>
#include <thread>

namespace zq::test {
namespace {

std::vector<std::string> joined(std::vector<std::string> words, const std::vector<std::string>& more) {
  words.insert(words.end(), more.begin(), more.end());
  return words;
}

}  // namespace

// TMPDIR is joined last, so it wins over one in the caller's environment.
ControlledGame::ControlledGame(const std::vector<std::string>& options, std::vector<std::string> environment)
    : program(
          joined({"HalveksBrunmark", "--game-dir", program_folder() / "Content", "--skip-intro", "--mute"}, options),
          home.path(), joined(std::move(environment), {"TMPDIR=" + home.path().string()})) {
  using namespace std::chrono;
  // Only the last part of the default path is kept and put below home, where the program's TMPDIR
  // leads it.
  const auto folder = home / app::local_control::default_control_directory().filename().string();
  for (const auto deadline = steady_clock::now() + minutes{10}; program.running() && steady_clock::now() < deadline;) {
    if (const auto games = app::local_control::discover(folder); !games.empty()) {
      found = games.front();
      return;
    }
    std::this_thread::sleep_for(milliseconds{10});
  }
  throw std::runtime_error("the game did not announce itself:\n" + program.output());
}

}  // namespace zq::test
