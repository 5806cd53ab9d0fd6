/*
 * Writes a short recording through RecordingWriter, takes the finished file back into memory and
 * offers its bytes for damage, once compressed and once not.
 */
#include "netgame/recording/recording-reader.h"
#include "netgame/recording/recording-writer.h"
#include "support/damaged-files.h"
#include "support/places.h"

namespace zq::test {
namespace {

using namespace session::demo;

template <bool compressed>
std::vector<u8> sample() {
  TemporaryFolder folder;
  RecordingHeader header;
  header.compressed = compressed;
  header.unit_limit = 250;
  header.map = "Quarry";
  header.verdicts.resize(2);
  for (const u8 seat : {0, 3}) {
    header.seats[seat].active = 1;
    header.setups[seat].state = controller::human;
  }
  RecordingWriter writer{folder / "sample.bmd", header};
  for (const u32 tick : {0, 1, 400}) writer.add(tick, 3, std::vector<u8>(9, 64));
  writer.finish(401);
  // Read only after finish has been called, and copied out before the folder's destructor runs.
  std::ifstream file{writer.file(), std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

std::string read(std::span<const u8> file) {
  std::string error;
  const auto recording = read_recording(file, error);
  if (!recording) return error;
  // Walks all records, so that damage behind the header is met as well.
  for (RecordCursor cursor; next_record(*recording, cursor);) continue;
  // A recording can be returned and still carry a flaw, which is then the answer.
  return recording->flaw ? recording->flaw : "";
}

const FileFormat plain{"RecordedGame", sample<false>, read};
const FileFormat packed{"PackedRecordedGame", sample<true>, read};

}  // namespace
}  // namespace zq::test
