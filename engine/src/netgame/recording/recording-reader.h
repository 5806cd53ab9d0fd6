// Recording reader: takes a recorded game apart. Nothing in the file is trusted.
#pragma once

#include <optional>

#include "netgame/recording/recording-format.h"

namespace zq::session::demo {

struct RecordedRecord {
  u32 tick = 0;  // it was felt during or after this tick
  u8 sender_seat = 0;
  std::span<const u8> bytes;  // empty where only time passes
};

struct RecordCursor {
  std::size_t offset = 0;
  u32 tick = 0;
};

struct Recording {
  RecordingHeader header;  // every seat's controller is `remote`
  u8 player_count = 0;
  std::vector<u8> records;  // the frames that are whole
  u32 last_tick = 0;
  const char* flaw = nullptr;  // why it ends early or is not as it was written; what is there can be played
};

bool demo_recognised(std::span<const u8> file);
// Nothing, and `error`, when not even the start of the match can be read.
std::optional<Recording> read_recording(std::span<const u8> file, std::string& error);
// Moves the cursor past the record; nothing at the end.
std::optional<RecordedRecord> next_record(const Recording& recording, RecordCursor& cursor);

}  // namespace zq::session::demo
