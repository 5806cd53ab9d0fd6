// The built program in a window that nobody sees, asked to check itself.
#pragma once

#include <gmock/gmock.h>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {

struct CheckedProgram : testing::Test {
  TemporaryFolder folder;
  std::string log;

  static std::string quoted(const std::filesystem::path& path) { return "'" + path.string() + "'"; }

  // The fixture game once more, as "game" in the test's folder.
  void make_game(const std::string& options) {
    ASSERT_TRUE(run(in_folder() + quoted(program_folder() / "fixture-game") + " " +
                        quoted(source_folder() / "tools/fixture-game/content") + " game " + options,
                    &log))
        << log;
  }
  bool passes(const std::string& options) {
    log.clear();
    return run(in_folder() + "SDL_VIDEODRIVER=dummy " + quoted(program_folder() / "HalveksBrunmark") +
                   " --mute --skip-intro --preferences-file preferences.conf " + options,
               &log);
  }

 private:
  std::string in_folder() const { return "cd " + quoted(folder.path()) + " && "; }
};

}  // namespace zq::test
