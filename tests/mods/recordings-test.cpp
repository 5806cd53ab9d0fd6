// The recordings that a mod's rule asks for.
#include <future>
#include <set>

#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/seats/shared-seats.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/recordings/recorder.h"
#include "data/languages.h"
#include "modded-game.h"
#include "netgame/recording/recording-writer.h"
#include "ui/multiplayer/room/lobby.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::test {

// Runs begin_recording with the recorder rule on and the player folder moved to a temporary one.
// One test starts four recordings from four threads and counts the distinct paths; the other
// leaves a shared match at tick 0 and at tick 1 and counts what remains in the folder.
TEST(Recordings, HaveAFileEachWhenSeveralCopiesOfTheGameBeginAtOnce) {
  ModdedGame game{"recorder.bm-demo-recorder: true"};
  const TemporaryFolder folder;
  game.runtime().user_folder.make().folder = folder.path();
  data::languages::set_unit_text_sink(nullptr);  // each copy has its own
  const app::SharedStart start;
  const ui::frontend_multiplayer::Lobby lobby;
  std::vector<std::future<std::unique_ptr<session::demo::RecordingWriter>>> copies;
  for (int i = 0; i < 4; ++i)
    copies.push_back(std::async(std::launch::async, [&] { return begin_recording(game.runtime(), start, lobby); }));
  // The writers stay alive here until the paths are compared, and a path that two of them shared
  // would collapse into one entry of files.
  std::set<std::unique_ptr<session::demo::RecordingWriter>> writers;
  std::set<std::filesystem::path> files;
  for (auto& copy : copies) files.insert((*writers.insert(copy.get()).first)->file());
  EXPECT_EQ(files.size(), copies.size());
}

TEST(Recordings, AreKeptOfMatchesThatHaveBegun) {
  ModdedGame game{"recorder.bm-demo-recorder: true"};
  const TemporaryFolder folder;
  game.runtime().user_folder.make().folder = folder.path();
  game.start_skirmish();
  app::NetworkPlay& play = app::NetworkPlay::of(game.runtime());
  net_bind_multiplayer(play, ui::frontend_multiplayer::multiplayer_host());
  // The tick doubles as the number of files expected: none after leaving at tick 0, one after
  // leaving at tick 1. The second round therefore relies on the first having left the folder
  // empty.
  for (const u32 tick : {0, 1}) {
    play.shared = std::make_unique<app::SharedMatch>();
    play.shared->recording = begin_recording(game.runtime(), play.shared->start, {});
    play.shared->net.match = &game.match();
    play.shared->built = true;
    game.world().game_tick = tick;
    // The path is copied before leaving, so the count below needs no recorder.
    const auto file = play.shared->recording->file();
    net_leave(play);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator{file.parent_path()}, {}), tick);
  }
  app::NetworkPlay::free_for(game.runtime());
}

}  // namespace zq::test
