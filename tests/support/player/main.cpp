// The test player: the whole game, with an extension that carries out lines between its frames.
//
// Line N of the file "commands" in the working folder is answered by the file "answer-N", whose first byte is "+" or,
// before the reason of a failure, "-". Files, because they outlast a process that a test stops or kills.
#include <filesystem>
#include <fstream>
#include <vector>

#include "app/core/extensions/extension-list.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/program/startup/built-in-extensions.h"
#include "app/program/startup/program-entry.h"
#include "checks/run-modes.h"
#include "support/player/commands.h"

namespace {

std::streamoff read_so_far = 0;
int answered = 0;

std::string answer_to(zq::app::Runtime& runtime, const std::string& line) {
  try {
    return "+" + zq::test::run_player_command(runtime, line);
  } catch (const std::exception& error) {
    return std::string{"-"} + error.what();
  }
}

// One line a frame, so that the program has reacted before the next.
void take_command(void*, zq::app::Runtime& runtime, zq::app::FrameStage stage) {
  if (stage != zq::app::FrameStage::replay) return;
  zq::test::note_player_frame();
  std::ifstream commands{"commands"};
  std::string line;
  if (!std::getline(commands.seekg(read_so_far), line) || commands.eof()) return;
  read_so_far = commands.tellg();
  std::ofstream{"answer.part"} << answer_to(runtime, line);
  std::filesystem::rename("answer.part", "answer-" + std::to_string(++answered));
}

void init(zq::app::Extension& extension) {
  extension.frame = take_command;
  // A window that nobody sees never gets the focus, and the menus would wait for it.
  extension.ready = [](void*, zq::app::Runtime& runtime) { runtime.options.unattended = true; };
}

}  // namespace

int main(int count, char** arguments) {
  const auto built_in = zq::app::registered_extensions();
  std::vector<zq::app::RegisteredExtension> extensions{built_in.begin(), built_in.end()};
  extensions.push_back({"test-player", init});
  zq::app::hand_in_run_modes(zq::app::built_in_run_modes());
  return zq::app::program_entry(count, arguments, extensions);
}
