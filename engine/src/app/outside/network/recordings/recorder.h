// Recorder: whether a match between machines is recorded, into which file, and what its replay must find again.
#pragma once

#include <memory>

#include "app/match/setup/seats/shared-seats.h"
#include "netgame/recording/recording-writer.h"

namespace zq::ui::frontend_multiplayer {
struct Lobby;
struct UnitSync;
}  // namespace zq::ui::frontend_multiplayer

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct SelectedMap;

// None when neither the command line, the player nor the mod asks for one. Throws `std::runtime_error` when the file
// cannot be made.
std::unique_ptr<session::demo::RecordingWriter> begin_recording(Runtime&, const SharedStart& start,
                                                                const ui::frontend_multiplayer::Lobby& lobby);
bool finish_recording(session::demo::RecordingWriter& writer, u32 tick);  // false when it is not whole

u32 rules_digest(const Runtime&);
bool selected_map_has(const SelectedMap&, u32 hash, AssetStore&);
// Of the files of the units that `sync` allows; of all without one.
u32 unit_table_digest(const AssetStore&, const ui::frontend_multiplayer::UnitSync* sync);

}  // namespace zq::app
