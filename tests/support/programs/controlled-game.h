// Controlled game: the real program on the fixture game, found by its discovery file as any other program finds it.
#pragma once

#include "control/discovery.h"
#include "support/places.h"
#include "support/programs/started-program.h"

namespace zq::test {

struct ControlledGame {
  // `options` ask for the channel. Throws, with what the game has printed, when it does not announce itself.
  explicit ControlledGame(const std::vector<std::string>& options, std::vector<std::string> environment = {});

  TemporaryFolder home;  // also its folder for temporary files, so that no other game is found
  StartedProgram program;
  app::local_control::Discovery found;
};

}  // namespace zq::test
